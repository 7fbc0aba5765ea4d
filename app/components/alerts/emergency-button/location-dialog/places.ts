/** A place that the user can choose: a location, or the whole organisation, which has no id. */
export interface Place {
  id: string | null;
  name: string;
}

interface Options {
  organisation: string;
  locations: { id: string; name: string }[];
  currentLocationId: string;
  /**
   * Is set if the user may raise emergencies only at certain places. `everywhere` adds the whole organisation to them.
   */
  mayOnly?: { ids: string[]; everywhere: boolean };
}

/**
 * Returns the places that the user may choose: the organisation first, then the place where the user is, then all
 * others.
 */
export function placesToChoose({ organisation, locations, currentLocationId, mayOnly }: Options): Place[] {
  const allowed = locations.filter(({ id }) => !mayOnly || mayOnly.ids.includes(id));
  const here = allowed.filter(({ id }) => id === currentLocationId);
  const elsewhere = allowed.filter(({ id }) => id !== currentLocationId);
  const whole = !mayOnly || mayOnly.everywhere ? [{ id: null, name: organisation }] : [];
  return [...whole, ...here, ...elsewhere];
}
