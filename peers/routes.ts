interface Match<Handler> {
  handler: Handler;
  params: Record<string, string>;
}

/**
 * Finds the handler of a request like "GET rooms/3" in a table with keys like "GET rooms/:id". A "*" at the end of a
 * key matches any rest. The key with the fewest open parts wins, so "rooms/assignable" isn't taken for a room's id.
 */
export function router<Handler>(table: Record<string, Handler>) {
  const routes = Object.entries(table)
    .map(([route, handler]) => {
      const names = [...route.matchAll(/:(\w+)/g)].map(([, name]) => name ?? '');
      const pattern = new RegExp(`^${route.replace(/:\w+/g, '([^/]+)').replace(/\*$/, '.*')}$`);
      return { handler, names, openness: names.length + (route.endsWith('*') ? 100 : 0), pattern };
    })
    .sort((a, b) => a.openness - b.openness);

  return (request: string): Match<Handler> | undefined => {
    for (const { handler, names, pattern } of routes) {
      const values = pattern.exec(request)?.slice(1);
      if (!values) continue;
      const params = names.map((name, index) => [name, decodeURIComponent(values[index] ?? '')]);
      return { handler, params: Object.fromEntries(params) as Record<string, string> };
    }
    return undefined;
  };
}
