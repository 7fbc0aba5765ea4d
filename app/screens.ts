import type Owner from '@ember/owner';
import { loadPart } from './lib/util/loadPart.ts';

/** `./templates/home/rooms/room.gts` is the screen of the route `home.rooms.room`. `modules.ts` has the others. */
const files = import.meta.glob([
  './templates/**/*.gts',
  '!./templates/{application,application-*,error,index,select-org}.gts',
]);

const nameOf = (path: string) => path.replace(/^\.\/templates\/|\.gts$/g, '').replaceAll('/', '.');
const screens = new Map(Object.entries(files).map(([path, load]) => [nameOf(path), load]));

const loads = new Map<string, Promise<void>>();
const loaded = new Set<string>();

/** Whether this route has a screen of its own, loaded or not. */
export const hasScreen = (route: string) => screens.has(route) || screens.has(`${route}.index`);

/** Returns nothing when the screen is loaded already, or the route has none. */
export function loadScreen(owner: Owner, route: string): Promise<void> | undefined {
  const load = screens.get(route);
  if (!load || loaded.has(route)) return undefined;
  const begin = async () => {
    const { default: screen } = (await loadPart(load)) as { default: object };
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

/** What loads all other screens, and then the rest that a lesson needs. Neither a lesson nor an alarm waits for a script then. */
export async function* partsAhead(owner: Owner) {
  for (const route of screens.keys()) yield () => loadScreen(owner, route);
  const { default: parts } = await loadPart(() => import('./late-parts.ts'));
  for (const load of parts) yield () => loadPart(load);
}
