import type { Subject } from '../../subject.ts';
import { serveNewer } from './newer.ts';
import { serveOlder } from './older.ts';
import { stageOf } from './player.ts';

export { stageOf };

/** Live announcements: the displays show a video that a user sends from the client. */
export default {
  onLink: serveNewer,
  start: serveOlder,
  onEmpty: (room) => stageOf(room).end(),
  onReset: (room) => (stageOf(room).isTaken = false),
} satisfies Subject;
