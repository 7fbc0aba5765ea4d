import { TimerPosition } from '../../../lib/enums/index.ts';
import type { PagePayload } from '../../../services/applet/messages.ts';
import type { DisplayRecord, TimerUpdate } from '../../../services/socket/index.ts';
import type AppletContainer from './index.gts';

/** Describes the room's displays, their control and the timer to applets. */

type DisplayState = PagePayload<'display-state-changed'>;
type Display = DisplayState['displays'][number];

const display = ({ client, data, id, screens }: DisplayRecord) => ({
  device_id: client.id ?? '',
  device_name: '',
  display_id: id,
  frozen: false,
  hibernating: false,
  hidden: false,
  is_presenter: false,
  ready: data.ready ?? false,
  screens,
});

export function displayState({ currentUser, socket }: AppletContainer): DisplayState {
  const streams = socket.streamDisplays.map((record): Display => {
    const { client, data } = record;
    return {
      ...display(record),
      device_id: data.streamer?.id ?? client.id ?? '',
      frozen: data.frozen ?? false,
      hibernating: data.hibernating ?? false,
      hidden: data.hidden ?? false,
      is_local: socket.displayBelongsToMe(record),
      is_presenter: data.streamer?.presenter ?? client.presenter ?? false,
      kind: 'stream',
      source: data.source === 'camera' ? 'camera' : 'screen',
    };
  });
  const played = socket.videoDisplays.map((record): Display => {
    const is_local = socket.displayStartedByMe(record);
    return { ...display(record), is_local, kind: 'play-content', source: 'play-content' };
  });
  const { isPresenter: is_presenter } = currentUser;
  return { displays: [...streams, ...played], is_presenter, local_device_id: socket.id ?? '' };
}

export const controlStatus = ({ socket }: AppletContainer): PagePayload<'control-status-changed'> => ({
  control_screens: socket.myControls,
  in_control: socket.inControl,
  requesting_control: socket.requestingControl,
});

type TimerStatus = PagePayload<'timer-status-changed'>;

/** Describes the room's timer to applets, as this client shows it now. */
export const timerStatus = ({ timer }: AppletContainer): TimerStatus => ({
  duration: timer.originalTime * 1000,
  phase: timer.phase,
  position: timer.position,
  remaining_time: timer.currentTimeRemaining * 1000,
  timer_panel_visible: timer.showTimer,
});

/** Describes the room's timer to applets, as the box has just reported it. */
export const timerNews = ({ duration, phase, position, remainingTime, visible }: TimerUpdate): TimerStatus => ({
  duration,
  phase,
  position: position ?? TimerPosition.BOTTOM_RIGHT,
  remaining_time: remainingTime,
  timer_panel_visible: visible ?? undefined,
});
