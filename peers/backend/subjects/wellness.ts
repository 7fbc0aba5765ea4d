/*
 * Answers with a fixed list of wellness items, as a single page, and accepts views of lesson tasks
 * without recording them.
 */
import type { Subject } from '../subject.ts';

/**
 * An item's place gives its id, counted from 1, so inserting one renumbers those after it.
 */
const ITEMS = [
  ['Breathe out', 'Breathing', 3],
  ['Stretch at the desk', 'Movement', 5],
  ['A walk by the sea', 'Listening', 10],
] as const;

export default {
  routes: {
    'GET wellness_items': ({ base }) => ({
      wellness_items: ITEMS.map(([title, category, duration], index) => ({
        id: String(index + 1),
        title,
        category,
        duration,
        audio_only: category === 'Listening',
        thumbnail_url: `${base}/media/eruption.jpg`,
        url: `${base}/media/eruption.webm`,
      })),
      meta: { total_pages: 1, count: ITEMS.length },
    }),
    'POST srl_lesson_task_views': () => undefined,
  },
} satisfies Subject;
