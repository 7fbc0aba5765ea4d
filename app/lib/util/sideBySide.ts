/** No more steps than this run at the same time. */
const AT_ONCE = 8;

/** Runs a step for all items, a few at a time. The results come in the order of the items. */
export async function sideBySide<Item, Result>(items: readonly Item[], step: (item: Item) => Promise<Result>) {
  const results: Result[] = [];
  const waiting = items.entries();
  const work = async () => {
    for (const [index, item] of waiting) results[index] = await step(item);
  };
  await Promise.all(Array.from({ length: AT_ONCE }, work));
  return results;
}
