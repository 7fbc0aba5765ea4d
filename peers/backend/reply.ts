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
