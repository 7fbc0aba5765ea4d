/** Runs a step for all items, a few at a time. The results come in the order of the items. */
export async function sideBySide<Item, Result>(
  items: readonly Item[],
  step: (item: Item, index: number) => Promise<Result>,
  atOnce = 8,
) {
  const results: Result[] = [];
  const waiting = items.entries();
  const work = async () => {
    for (const [index, item] of waiting) results[index] = await step(item, index);
  };
  await Promise.all(Array.from({ length: atOnce }, work));
  return results;
}
