import type RouteInfo from '@ember/routing/route-info';
import type RouterService from '@ember/routing/router-service';

declare global {
  interface Window {
    /** The page's boot script has it, since a page must be able to ask before the client is there. */
    findClient(folder: string, signal?: AbortSignal): Promise<string[] | null>;
  }
}

/** In ms. */
const TIMEOUT = 10_000;

/** Undefined when the server gives no answer. */
async function find(folder: string) {
  try {
    return await window.findClient(folder, AbortSignal.timeout(TIMEOUT));
  } catch {
    return undefined;
  }
}

/** Whether a version has a page with files of its own. Undefined when the server gives no answer. */
export async function isThere(version: string) {
  const files = await find(`/${version}/`);
  return files === undefined ? undefined : files !== null;
}

/**
 * The folder of the build that has taken the place of this one. Null when this one is still the server's, and undefined
 * when nobody can say yet: the server may be getting a new build at this moment.
 */
export async function findNewerBuild() {
  const elements = document.querySelectorAll<HTMLScriptElement | HTMLLinkElement>('script[src], link[href]');
  const known = new Set([...elements].map((element) => ('src' in element ? element.src : element.href)));
  // A version's folder may have been removed. The main version is always there.
  for (const folder of new Set([document.baseURI, `${location.origin}/`])) {
    const files = await find(folder);
    if (files) return files.every((file) => known.has(file)) ? null : folder;
    if (files === undefined) return undefined;
  }
  return undefined;
}

/** The address of a screen. One with a picture of this page in it gives way to the screen behind it. */
function addressOf(router: RouterService, screen: RouteInfo): string {
  const models: string[] = [];
  for (let part: RouteInfo | null = screen; part; part = part.parent) {
    const params = part.params ?? {};
    models.unshift(...part.paramNames.map((name) => String(params[name])));
  }
  if (screen.parent && models.some((model) => model.startsWith('blob:'))) return addressOf(router, screen.parent);
  return router.urlFor(screen.name, ...models);
}

/** Where the user is, or on the way to, with the build in that folder. Undefined when the server gives no answer. */
export async function addressIn(folder: string, router: RouterService, goal: RouteInfo | null) {
  const address = goal ? addressOf(router, goal) : location.pathname + location.search;
  const target = folder + address.slice(new URL(document.baseURI).pathname.length);
  try {
    const { ok } = await fetch(target, { signal: AbortSignal.timeout(TIMEOUT) });
    // Some servers know only the folder.
    return ok ? target : folder;
  } catch {
    return undefined;
  }
}
