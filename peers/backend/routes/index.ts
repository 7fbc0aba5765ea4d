/*
 * Finds the handler for a request among the routes of its neighbours. On loading, they are merged
 * into an open and a signed-in table, and each key becomes a pattern. `route()` searches the open
 * table first, and hands back the handler with its parameters without calling it.
 */
import { Refusal } from '../reply.ts';
import type { Party } from '../state.ts';
import { accountRoutes, openAccountRoutes } from './accounts.ts';
import { contentRoutes } from './content.ts';
import { emergencyRoutes } from './emergencies.ts';
import { everydayRoutes, openEverydayRoutes } from './everyday.ts';
import { integrationRoutes } from './integrations.ts';
import { organisationRoutes } from './organisations.ts';
import { openRoomRoutes, roomRoutes } from './rooms.ts';
import type { Handler, Routes } from './route.ts';

interface Match {
  handler: Handler;
  params: Record<string, string>;
}

/**
 * If two spreads hold the same key, the later one wins silently, so keys must differ between
 * files.
 */
const open = { ...openAccountRoutes, ...organisationRoutes, ...openRoomRoutes, ...openEverydayRoutes };
const signedIn = {
  ...accountRoutes,
  ...contentRoutes,
  ...emergencyRoutes,
  ...everydayRoutes,
  ...integrationRoutes,
  ...roomRoutes,
};

const compile = (routes: Routes) =>
  Object.entries(routes).map(([route, handler]) => {
    // Names are kept in the order of their groups: `PUT rooms/:id/visit` gives `['id']` and the
    // pattern `^PUT rooms/([^/]+)/visit$`.
    const names = [...route.matchAll(/:(\w+)/g)].map(([, name]) => name ?? '');
    return { handler, names, pattern: new RegExp(`^${route.replace(/:\w+/g, '([^/]+)')}$`) };
  });

/** "rooms/assignable" is no room: what is written out comes before what is left open. */
const order = (routes: ReturnType<typeof compile>) => routes.sort((a, b) => a.names.length - b.names.length);

const tables = { open: order(compile(open)), signedIn: order(compile(signedIn)) };

function find(table: ReturnType<typeof compile>, route: string): Match | undefined {
  for (const { handler, names, pattern } of table) {
    // `slice(1)` drops the full match and leaves the groups. Values are decoded after matching, so
    // `a%2Fb` stays one segment and arrives as `a/b`.
    const values = pattern.exec(route)?.slice(1);
    if (values)
      return {
        handler,
        params: Object.fromEntries(names.map((name, index) => [name, decodeURIComponent(values[index] ?? '')])),
      };
  }
  return undefined;
}

/** What answers a request; most of it asks who is there. */
export function route(method: string, path: string, party: Party | undefined): Match {
  const request = `${method} ${path}`;
  const match = find(tables.open, request);
  if (match) return match;
  const guarded = find(tables.signedIn, request);
  // Checked before the party: an unknown endpoint is 404 for everybody, and 401 means that the
  // endpoint exists.
  if (!guarded) throw new Refusal(404, { error: `No such endpoint: ${request}` });
  if (!party) throw new Refusal(401, { error: 'You need to sign in or sign up before continuing.' });
  return guarded;
}
