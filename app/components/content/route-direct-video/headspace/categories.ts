import { getOrInsert } from '../../../../lib/util/getOrInsert.ts';

interface Item {
  category: string | null;
  title: string | null;
}

const order = (one: string | null, other: string | null) => (one ?? '').localeCompare(other ?? '');

/** Groups items by category. The categories are sorted by name, and the items of each category by title. */
export function byCategory<Entry extends Item>(items: readonly Entry[]) {
  const sorted = [...items].sort((one, other) => order(one.category, other.category) || order(one.title, other.title));
  const categories = new Map<string, Entry[]>();
  for (const item of sorted) getOrInsert(categories, item.category ?? '', []).push(item);
  return categories;
}
