import { ownDisplay, showOn } from '../../displays.ts';
import type { Room } from '../../room.ts';
import { perRoom, type Subject } from '../../subject.ts';
import { Refusal, type Call } from '../../types.ts';
import { Widget, type Config, type Reading } from './widget.ts';

declare module '../../room.ts' {
  interface State {
    /** The times that the widgets show, by display. Only the display page gets them. */
    widgets: Record<string, Reading>;
  }
}

const TYPES = ['clock', 'stopwatch', 'timer'];

const widgetsOf = perRoom(() => new Map<string, Widget>());

function displayWidget(room: Room, call: Call) {
  const config = call.data.config as Config;
  if (!TYPES.includes(config.type)) throw new Refusal('parameters');
  const widget = new Widget(config);
  const display = showOn(room, call, 'widget', widget.record);
  const widgets = widgetsOf(room);
  widgets.set(display.id, widget);
  room.endings.set(display.id, () => {
    widget.end();
    widgets.delete(display.id);
  });
  widget.onChange = () => room.change(display, widget.record);
  widget.onEnd = () => {
    room.remove(display);
    room.pushDisplays();
  };
  widget.begin();
}

/** Defines a request that controls a stopwatch or a countdown. */
const steers = (act: (widget: Widget) => void) => ({
  must: { display_id: 'string' as const },
  answer: (room: Room, call: Call) => {
    const widget = widgetsOf(room).get(ownDisplay(room, call).id);
    if (!widget || widget.config.type === 'clock') throw new Refusal('parameters');
    act(widget);
  },
});

export default {
  computed: (room) => ({
    widgets: Object.fromEntries([...widgetsOf(room)].map(([id, { reading }]) => [id, reading])),
  }),
  seenBy: { widgets: () => undefined },
  requests: {
    display_widget: {
      must: { config: 'record' },
      may: { screens: 'list' },
      versions: [1, 2],
      answer: displayWidget,
    },
    widget_play: steers((widget) => widget.play()),
    widget_pause: steers((widget) => widget.pause()),
    widget_reset: steers((widget) => widget.reset()),
    widget_lap: steers((widget) => widget.lap()),
  },
} satisfies Subject;
