/** An answer with an error status. Its body can hold texts that the client shows to the user. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    readonly body: object = {},
  ) {
    super(`refused with ${status}`);
  }
}

const notFound = () => new Refusal(404, { error: 'Not found' });

export function found<Item>(item: Item | undefined): Item {
  if (item === undefined) throw notFound();
  return item;
}

/** An answer that isn't just a record: a page, a picture, another status, a redirect. */
export class Reply {
  constructor(
    readonly body: string | Uint8Array,
    readonly type: string,
    readonly status = 200,
    readonly headers: Record<string, string> = {},
  ) {}
}

/** A page with a title and some HTML below it. */
export const page = (title: string, html: string) =>
  new Reply(
    `<!doctype html><html lang="en"><meta charset="utf-8"><title>${title}</title>` +
      `<body style="font:16px/1.5 system-ui;margin:24px"><h1>${title}</h1>${html}</body></html>`,
    'text/html; charset=utf-8',
  );

/** A round picture with a letter in it. */
export const badge = (letter: string, colour: string) =>
  new Reply(
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 64 64"><rect width="64" height="64" rx="32" fill="${colour}"/>` +
      `<text x="32" y="42" font-family="sans-serif" font-size="28" font-weight="700" fill="#fff" text-anchor="middle">${letter}</text></svg>`,
    'image/svg+xml',
  );

const PAGE = 25;

/** One page of a list. It has 25 records unless the request names another `per_page`. */
export function paged<Item>(items: Item[], query: URLSearchParams) {
  const size = Number(query.get('per_page')) || PAGE;
  const page = Number(query.get('page')) || 1;
  return {
    items: items.slice((page - 1) * size, page * size),
    meta: { total_pages: Math.ceil(items.length / size), count: items.length },
  };
}
