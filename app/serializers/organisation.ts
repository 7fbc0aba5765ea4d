import ApplicationSerializer from './application.ts';

interface Snapshot {
  attr: (key: string) => unknown;
}

/** A switch that the backend leaves out has a default of its own, and must not be stored as off. */
export default class OrganisationSerializer extends ApplicationSerializer {
  serializeAttribute(snapshot: Snapshot, ...rest: unknown[]) {
    const [, key] = rest as [unknown, string];
    // eslint-disable-next-line @typescript-eslint/no-unsafe-call -- the library leaves it out of its types
    if (snapshot.attr(key) !== undefined) super.serializeAttribute(snapshot, ...rest);
  }
}
