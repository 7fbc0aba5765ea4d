/** An answer that is an error: its body is read, and in part shown, by the client. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    readonly body: object = {},
  ) {
    super(`refused with ${status}`);
  }
}

export const notFound = () => new Refusal(404, { error: 'Not found' });

export function found<Item>(item: Item | undefined): Item {
  if (item === undefined) throw notFound();
  return item;
}

const PAGE = 25;

/** Whoever wants longer pages has to ask for them. */
export function paged<Item>(items: Item[], query: URLSearchParams) {
  const size = Number(query.get('per_page')) || PAGE;
  const page = Number(query.get('page')) || 1;
  return {
    items: items.slice((page - 1) * size, page * size),
    meta: { total_pages: Math.ceil(items.length / size), count: items.length },
  };
}
