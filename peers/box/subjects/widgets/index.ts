import { showOn } from '../../displays.ts';
import type { Room } from '../../room.ts';
import type { Subject } from '../../subject.ts';
import { Refusal, type Call } from '../../types.ts';

function displayWidget(room: Room, call: Call) {
  const { config } = call.data as { config: { type: string; data: { title?: string } } };
  if (config.type !== 'clock') throw new Refusal('parameters');
  showOn(room, call, 'widget', { ready: true, widget_config: { ...config, title: config.data.title } });
}

export default {
  requests: {
    display_widget: {
      must: { config: 'record' },
      may: { screens: 'list' },
      versions: [1, 2],
      answer: displayWidget,
    },
  },
} satisfies Subject;
