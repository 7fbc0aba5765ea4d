import type { Fault } from './faults.ts';
import type { Backend } from './index.ts';

type Control = (backend: Backend, body: any, params: string[]) => unknown;

/** Steers a running backend from outside: `curl -X PATCH …/control/rooms/3 -d '{"name":"Room 13"}'`. */
const CONTROLS: [route: RegExp, control: Control][] = [
  [/^GET log$/, ({ log }) => log.entries],
  [/^DELETE log$/, ({ log }) => log.clear()],
  [
    /^PUT faults$/,
    ({ faults }, body: Fault[] | object) => faults.set(...(Array.isArray(body) ? (body as Fault[]) : [])),
  ],
  [/^POST sync$/, async ({ sync }, { type, payload }) => ({ received: await sync.push(type, payload) })],
  [/^POST refresh_token$/, ({ sync }) => sync.askForNewTokens()],
  [/^POST drop$/, ({ sync }) => sync.drop()],
  [/^POST reset$/, ({ state }) => state.reset()],
  [/^PATCH (\w+)\/(\w+)$/, (backend, body, [type = '', id = '']) => backend.change(type, id, body)],
];

export async function control(backend: Backend, method: string, path: string, body: unknown) {
  for (const [route, answer] of CONTROLS) {
    const params = route.exec(`${method} ${path}`)?.slice(1);
    if (params) return (await answer(backend, body, params)) ?? {};
  }
  return undefined;
}
