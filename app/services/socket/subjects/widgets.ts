import type Room from '../index.ts';
import { keptField } from '../subject.ts';

/** Clocks, stopwatches and timers on the displays. */
export const state = {
  /** The computer is kept awake: a clock ends when the client that started it goes to sleep. */
  myWidgetsActive: keptField(false),
};

export const roomLeft = (room: Room) => room.checkMyWidgetsActive();

export const methods = {
  checkMyWidgetsActive: (room: Room) => {
    const isActive = room.widgetDisplays.some((display) => room.displayBelongsToMe(display));
    if (isActive === room.myWidgetsActive) return;
    const { insomnia } = room.platform;
    if (!insomnia) return;
    room.myWidgetsActive = isActive;
    if (isActive) insomnia.start();
    else insomnia.stop();
  },

  displayWidget: async (room: Room, config: { type: string; data: object }, screens?: number[]) => {
    await room.readyFor(screens);
    return room.request('display_widget', { config, screens });
  },
  lapWidget: (room: Room, display_id: string) => room.request('widget_lap', { display_id }),
  pauseWidget: (room: Room, display_id: string) => room.request('widget_pause', { display_id }),
  playWidget: (room: Room, display_id: string) => room.request('widget_play', { display_id }),
  resetWidget: (room: Room, display_id: string) => room.request('widget_reset', { display_id }),
};
