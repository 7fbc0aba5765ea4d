export const indexesOf = <Item>(list: Item[], predicate: (item: Item) => boolean) =>
  list.flatMap((item, index) => (predicate(item) ? [index] : []));
