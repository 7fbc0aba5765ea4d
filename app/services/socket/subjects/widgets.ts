import type Room from '../index.ts';

/** Clocks, stopwatches and timers on the displays. */
export const methods = {
  displayWidget: async (room: Room, config: { type: string; data: object }, screens?: number[]) => {
    await room.readyFor(screens);
    return room.request('display_widget', { config, screens });
  },
  lapWidget: (room: Room, display_id: string) => room.request('widget_lap', { display_id }),
  pauseWidget: (room: Room, display_id: string) => room.request('widget_pause', { display_id }),
  playWidget: (room: Room, display_id: string) => room.request('widget_play', { display_id }),
  resetWidget: (room: Room, display_id: string) => room.request('widget_reset', { display_id }),
};
