import type { Request, Versions } from './subject.ts';

/** The kind of box: an up-to-date box, or an old one, as many schools still have it. */
export type Profile = 'current' | 'old';

export interface FeatureOptions {
  profile?: Profile;
  /** The first and the last version of single requests, in place of the profile's: `{ set_quadrants: [1, 1] }`. */
  versions?: Record<string, [first: number, last: number]>;
}

/** The requests that a box understands, and in which versions. */
export class Features {
  #versions = new Map<string, Versions>();
  #unknown = new Set<string>();

  constructor(requests: Record<string, Request>, { profile = 'current', versions = {} }: FeatureOptions) {
    for (const [name, request] of Object.entries(requests)) {
      const own = versions[name] ?? (profile === 'old' ? request.oldVersions : request.versions);
      if (own) this.#versions.set(name, own);
      else if (request.versions) this.#unknown.add(name);
    }
  }

  /** The list of known requests and their versions, which clients get with the handshake. */
  get list() {
    return [...this.#versions].flatMap(([endpoint, [first, last]]) => {
      if (first === undefined || last === undefined) return [];
      const versions = Array.from({ length: last - first + 1 }, (_, index) => String(first + index));
      return [{ endpoint, versions }];
    });
  }

  /** Whether the handshake tells clients that the box knows this version. */
  lists(name: string, version: number) {
    const [first = Infinity, last = 0]: Versions = this.#versions.get(name) ?? [];
    return version >= first && version <= last;
  }

  understands(name: string, version?: unknown) {
    const isListed = Boolean(this.#versions.get(name)?.length);
    return isListed && version !== undefined ? this.lists(name, Number(version)) : !this.#unknown.has(name);
  }
}
