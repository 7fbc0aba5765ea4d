import { distance } from 'fastest-levenshtein';

const plain = (name: string) => name.toLowerCase().replace(/[^a-z0-9]/g, '');
const inOrder = (a: string, b: string) => (a < b ? -1 : Number(a > b));

/** Returns the places whose names contain the term. The names that are closest to the term come first. */
export function searchPlaces<Place extends { name: string }>(places: readonly Place[], term: string): Place[] {
  const wanted = term.toLowerCase().trim();
  return places
    .filter(({ name }) => name.toLowerCase().includes(wanted))
    .map((place) => ({ place, edits: distance(plain(place.name), wanted) }))
    .sort((a, b) => a.edits - b.edits || inOrder(a.place.name, b.place.name))
    .map(({ place }) => place);
}
