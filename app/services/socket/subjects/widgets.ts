import type SocketService from '../index.ts';
import { keptField } from '../subject.ts';

/** Clocks, stopwatches and timers on the room's screens. */
export const state = {
  /** Is true while the client keeps the device awake because a display shows one of this client's widgets. */
  myWidgetsActive: keptField(false),
};

export const roomLeft = (socket: SocketService) => socket.checkMyWidgetsActive();

export const methods = {
  checkMyWidgetsActive: (socket: SocketService) => {
    const isActive = socket.widgetDisplays.some((display) => socket.displayBelongsToMe(display));
    if (isActive === socket.myWidgetsActive) return;
    const { insomnia } = socket.platform;
    if (!insomnia) return;
    socket.myWidgetsActive = isActive;
    if (isActive) insomnia.start();
    else insomnia.stop();
  },

  displayWidget: async (socket: SocketService, config: { type: string; data: object }, screens?: number[]) => {
    await socket.readyFor(screens);
    return socket.request('display_widget', { config, screens });
  },
  lapWidget: (socket: SocketService, display_id: string) => socket.request('widget_lap', { display_id }),
  pauseWidget: (socket: SocketService, display_id: string) => socket.request('widget_pause', { display_id }),
  playWidget: (socket: SocketService, display_id: string) => socket.request('widget_play', { display_id }),
  resetWidget: (socket: SocketService, display_id: string) => socket.request('widget_reset', { display_id }),
};
