/*
 * Starts, pauses and stops what the displays show. The functions that change an existing display
 * first look it up and ask the socket whether this client may change it. They return false before
 * any change if either step fails, which the page sees as a failed request.
 */
import type { RequestPayload } from '../../../../services/applet/messages.ts';
import { mayCapture } from '../../../../services/socket/subjects/streams.ts';
import type AppletContainer from '../index.gts';
import { displayState } from '../state.ts';
import type { SomeHandlers } from './handler.ts';

const needs = ['enable_screen_share_control' as const];

async function pause({ socket }: AppletContainer, device: string | undefined, freeze: boolean) {
  // Without a device id, this means the display of the client itself.
  const display = socket.getDeviceDisplay(device ?? socket.id);
  if (!display || !socket.canPauseStream(display)) return false;
  await socket.freezeStream(freeze, 0, display.id);
  return true;
}

async function startSharing({ socket }: AppletContainer, wish: RequestPayload<'start-screen-share'>) {
  const { hidden, mute, screens, source = 'screen' } = wish;
  // The request fails at once and doesn't wait for the user to deal with the modal. The page has
  // to ask again afterwards.
  if (!mayCapture(socket, source)) {
    socket.showShareScreenPermissionsModal = true;
    return false;
  }
  if (!socket.id) return false;
  await socket.shareScreen(socket.id, { hidden, mute, screens, source });
  return true;
}

/** Handles an applet's requests about what the room's displays show. */
export default {
  'get-display-state': { needs, answer: 'get-display-state-response', run: displayState },
  'start-screen-share': { needs, run: startSharing },
  'stop-screen-share': {
    needs,
    run: async ({ socket }, { device_id = socket.id }) => {
      const display = socket.getDeviceDisplay(device_id);
      if (!display || !socket.canStopDisplay(display)) return false;
      await socket.takeOff(display);
      return true;
    },
  },
  'pause-screen-share': { needs, run: (container, { device_id }) => pause(container, device_id, true) },
  'resume-screen-share': { needs, run: (container, { device_id }) => pause(container, device_id, false) },
  'stop-play-content': {
    needs: ['enable_play_content_control'],
    run: async ({ socket }, { display_id }) => {
      const own = socket.videoDisplays.find((display) => socket.displayStartedByMe(display));
      // Only a missing id selects the first display that this client started. An id that matches
      // no display makes the request fail, and doesn't fall back to `own`.
      const display = display_id === undefined ? own : socket.getVideoDisplay(display_id);
      if (!display || !socket.canStopDisplay(display)) return false;
      await socket.displayNone(display.screens);
      return true;
    },
  },
} satisfies SomeHandlers;
