import type { Fault } from './faults.ts';
import type { Control } from './subject.ts';

/** Commands that change a running backend: `curl -X PATCH …/control/rooms/3 -d '{"name":"Room 13"}'`. */
export const CONTROLS: Record<string, Control> = {
  'GET log': ({ log }) => log.entries,
  'DELETE log': ({ log }) => log.clear(),
  'PUT faults': ({ faults }, body: Fault[] | object) => faults.set(...(Array.isArray(body) ? (body as Fault[]) : [])),
  'POST sync': async ({ sync }, { type, payload }) => ({ received: await sync.push(type, payload) }),
  'POST refresh_token': ({ sync }) => sync.askForNewTokens(),
  'POST drop': ({ sync }) => sync.drop(),
  'POST reset': ({ state }) => state.reset(),
  'PATCH :list/:id': (backend, changes, { id = '', list = '' }) => backend.change(list, id, changes),
};
