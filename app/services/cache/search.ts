interface Named {
  name: string;
}

interface Comparable extends Named {
  is_online: boolean;
  isRoomCombination: boolean;
}

interface Searchable extends Comparable {
  room_group_id: string | null;
}

/** Compares character codes, which is much faster than the rules of a language. */
export const byName = (a: Named, b: Named) => (a.name < b.name ? -1 : a.name > b.name ? 1 : 0);

const yesFirst = (a: boolean, b: boolean) => Number(b) - Number(a);

/**
 * Sorts rooms that are online before the others. Within each of these two parts, combined rooms come first, and then
 * the name decides.
 */
export function compareRooms(a: Comparable, b: Comparable) {
  return yesFirst(a.is_online, b.is_online) || yesFirst(a.isRoomCombination, b.isRoomCombination) || byName(a, b);
}

/** Returns how many letters must be replaced, added or removed to turn one text into the other. */
function editDistance(a: string, b: string) {
  let row = Array.from({ length: b.length + 1 }, (_, index) => index);
  for (let i = 1; i <= a.length; i++) {
    const next = [i];
    for (let j = 1; j <= b.length; j++) {
      const replaced = (row[j - 1] ?? 0) + (a[i - 1] === b[j - 1] ? 0 : 1);
      next[j] = Math.min(replaced, (row[j] ?? 0) + 1, (next[j - 1] ?? 0) + 1);
    }
    row = next;
  }
  return row[b.length] ?? 0;
}

/** Returns the items whose name contains the query, each with its edit distance from the query. */
function matches<Item extends Named>(items: Item[], query: string) {
  // A phone's keyboard adds a space after each word that it suggests.
  const wanted = query.trim().toLowerCase();
  return items.flatMap((item) => {
    // An earlier version of the client may have stored a room or group without a name.
    const name = (item.name || '').toLowerCase();
    if (!name.includes(wanted)) return [];
    return { item, distance: editDistance(name.replace(/[^a-z0-9]/g, ''), wanted) };
  });
}

export function searchRooms<Room extends Searchable>(
  rooms: Room[],
  groups: ({ id: string | null } & Named)[],
  query: string,
) {
  const groupNames = new Map(groups.map(({ id, name }) => [id, name]));
  return matches(rooms, query)
    .map((match) => ({ ...match, group: groupNames.get(match.item.room_group_id) }))
    .sort((a, b) => {
      if (a.group !== b.group) {
        if (a.group === undefined) return 1;
        if (b.group === undefined) return -1;
        return a.group < b.group ? -1 : 1;
      }
      return a.distance - b.distance || compareRooms(a.item, b.item);
    })
    .map(({ item }) => item);
}

export function searchGroups<Group extends Named>(groups: Group[], query: string) {
  return matches(groups, query)
    .sort((a, b) => a.distance - b.distance || byName(a.item, b.item))
    .map(({ item }) => item);
}
