/*
 * Answers a request for drive items with a fixed set of HTML files, narrowed by the search text
 * and always as one last page. It neither reads nor changes state.
 */
import type { Call, Subject } from '../subject.ts';

function files({ base, query }: Call) {
  const all = Object.entries({ displays: 'Timetable', evening: 'Parents’ evening' }).map(([id, name]) => ({
    id,
    name,
    type: 'file',
    mime: 'text/html',
    url: `${base}/messages/${id}.html`,
  }));
  // Both sides are lowercased, so `TIME` finds Timetable.
  const wanted = (query.get('search') ?? '').toLowerCase();
  return {
    access_token: 'development',
    files: all.filter(({ name }) => name.toLowerCase().includes(wanted)),
    next_page_token: null,
  };
}

/** The drives from which users play files. */
export default { routes: { 'GET users/google/integration/drive_items': files } } satisfies Subject;
