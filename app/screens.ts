import type Owner from '@ember/owner';
import { sleep } from './lib/util/sleep.ts';
import type IntlService from './services/intl/index.ts';

/**
 * The user's first half minute belongs to what they press. On a cheap laptop, loading everything else takes the processor
 * for seconds.
 */
const AHEAD_AFTER_MS = 30_000;

/**
 * The screens that are loaded late. `./templates/home/rooms/room.gts` is the screen of the route `home.rooms.room`.
 * `modules.ts` loads the excluded ones at the start.
 */
const files = import.meta.glob([
  './templates/**/*.gts',
  '!./templates/{application,application-*,error,index,select-org}.gts',
]);

const nameOf = (path: string) => path.replace(/^\.\/templates\/|\.gts$/g, '').replaceAll('/', '.');
const screens = new Map(Object.entries(files).map(([path, load]) => [nameOf(path), load]));

const loads = new Map<string, Promise<void>>();
const loaded = new Set<string>();

/** Tells whether this route has one of the screens that are loaded late, even if it is loaded by now. */
export const hasScreen = (route: string) => screens.has(route) || screens.has(`${route}.index`);

/** Loads the screen of a route. Returns undefined when it is already loaded, or when the route has none. */
export function loadScreen(owner: Owner, route: string): Promise<void> | undefined {
  const load = screens.get(route);
  if (!load || loaded.has(route)) return undefined;
  const begin = async () => {
    const { default: screen } = (await load()) as { default: object };
    owner.register(`template:${route}`, screen, { instantiate: false });
    loaded.add(route);
  };
  if (!loads.has(route))
    loads.set(
      route,
      begin().finally(() => loads.delete(route)),
    );
  return loads.get(route);
}

/** Yields functions that load what a room and an alarm need, and later all other parts of the client. */
export async function* partsAhead(owner: Owner, intl: IntlService) {
  const { default: parts, urgentParts } = await import('./late-parts.ts');
  yield () => loadScreen(owner, 'home.rooms.room');
  for (const load of urgentParts) yield load;
  await sleep(Math.max(0, AHEAD_AFTER_MS - performance.now()));
  for (const route of screens.keys()) yield () => loadScreen(owner, route);
  for (const load of parts) yield load;
  yield () => intl.loadAll();
}
