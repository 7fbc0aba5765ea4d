import type { WakeLock } from '../../platform/wake-lock.ts';
import type SocketService from '../index.ts';
import { keptField } from '../subject.ts';

/** Clocks, stopwatches and timers on the room's screens. */
export const state = {
  /** Is true while the client keeps the device awake because a display shows one of this client's widgets. */
  myWidgetsActive: keptField(false),
  widgetWakeLock: keptField<Promise<WakeLock | null> | null>(null),
};

export const roomLeft = (socket: SocketService) => socket.checkMyWidgetsActive();

export const methods = {
  checkMyWidgetsActive: (socket: SocketService) => {
    const isActive = socket.widgetDisplays.some((display) => socket.displayBelongsToMe(display));
    if (isActive === socket.myWidgetsActive) return;
    socket.myWidgetsActive = isActive;
    if (isActive) socket.widgetWakeLock = socket.platform.keepAwake();
    // The browser may grant the wake lock only after the widget has ended. Release it then, too.
    else void socket.widgetWakeLock?.then((lock) => lock?.release());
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
