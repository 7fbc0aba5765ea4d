import type RouteInfo from '@ember/routing/route-info';
import type RouterService from '@ember/routing/router-service';

declare global {
  interface Window {
    /**
     * Returns the files that the client in this folder of the server needs at its start, or null when no complete
     * client is there. The page's boot script defines this function.
     */
    findClient(folder: string, signal?: AbortSignal): Promise<string[] | null>;
  }
}

const TIMEOUT_MS = 10_000;

/**
 * Asks the server which files the client in this folder needs. Returns null when no complete client is there, and
 * undefined when the server doesn't answer.
 */
async function find(folder: string) {
  try {
    return await window.findClient(folder, AbortSignal.timeout(TIMEOUT_MS));
  } catch {
    return undefined;
  }
}

/** Tells whether the server has this version. Returns undefined when the server doesn't answer. */
export async function isThere(version: string) {
  const files = await find(`/${version}/`);
  return files === undefined ? undefined : files !== null;
}

/**
 * Returns the folder of the build that has replaced this one on the server. Returns null when this one is still the
 * newest, and undefined when that isn't clear, for example while a new build is being copied to the server.
 */
export async function findNewerBuild() {
  const elements = document.querySelectorAll<HTMLScriptElement | HTMLLinkElement>('script[src], link[href]');
  const known = new Set([...elements].map((element) => ('src' in element ? element.src : element.href)));
  // Look for a newer build in this page's own folder first. If that folder has no client any more, look in the server's
  // root folder.
  for (const folder of new Set([document.baseURI, `${location.origin}/`])) {
    const files = await find(folder);
    if (files) return files.every((file) => known.has(file)) ? null : folder;
    if (files === undefined) return undefined;
  }
  return undefined;
}

/**
 * Returns the address of a screen. A `blob:` in the address is a picture that only this page has. The newer build can't
 * open it, so this returns the address of the parent screen.
 */
function addressOf(router: RouterService, screen: RouteInfo): string {
  const models: string[] = [];
  for (let part: RouteInfo | null = screen; part; part = part.parent) {
    const params = part.params ?? {};
    models.unshift(...part.paramNames.map((name) => String(params[name])));
  }
  if (screen.parent && models.some((model) => model.startsWith('blob:'))) return addressOf(router, screen.parent);
  return router.urlFor(screen.name, ...models);
}

/**
 * Returns the address at which the build in this folder opens `goal`, or the present screen if there is no goal.
 * Returns undefined when the server doesn't answer.
 */
export async function addressIn(folder: string, router: RouterService, goal: RouteInfo | null) {
  const address = goal ? addressOf(router, goal) : location.pathname + location.search;
  const target = folder + address.slice(new URL(document.baseURI).pathname.length);
  try {
    const { ok } = await fetch(target, { signal: AbortSignal.timeout(TIMEOUT_MS) });
    // Some servers don't send the page for the address of a screen. Then the build opens with its first screen.
    return ok ? target : folder;
  } catch {
    return undefined;
  }
}
