import ApplicationSerializer from './application.ts';

interface Snapshot {
  attr: (key: string) => unknown;
}

/**
 * Leaves out the settings that the backend hasn't sent, when the client stores the organisation that the user has
 * chosen. Each switch has a default of its own, and must not be stored as off.
 */
export default class OrganisationSerializer extends ApplicationSerializer {
  serializeAttribute(snapshot: Snapshot, ...rest: unknown[]) {
    const [, key] = rest as [unknown, string];
    // eslint-disable-next-line @typescript-eslint/no-unsafe-call -- the library leaves it out of its types
    if (snapshot.attr(key) !== undefined) super.serializeAttribute(snapshot, ...rest);
  }
}
