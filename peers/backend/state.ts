import { generateKeyPairSync, sign } from 'node:crypto';
import type { Subject } from './subject.ts';
import { isExpired } from './subjects/guests.ts';

export interface SeedOptions {
  /** When set, the first school has this number of rooms, and the other schools have none. */
  rooms?: number;
  /** The number of room groups in the first school. Is used only with `rooms`. */
  groups?: number;
}

/**
 * The lists of records that the backend keeps, named as in its answers. Each subject declares its own lists:
 * `declare module '../state.ts' { interface Data { messages: Message[] } }`
 */
// eslint-disable-next-line @typescript-eslint/no-empty-object-type
export interface Data {}

/** The sender of a request: a signed-in user or a guest. */
export type Party =
  | { kind: 'user'; id: string; account: Data['accounts'][number] }
  | { kind: 'guest'; id: string; guest: Data['guests'][number] };

export const organisationOf = (party: Party) =>
  party.kind === 'guest' ? party.guest.organisation_id : party.account.organisation_id;

export type Headers = Record<string, string | string[] | undefined>;

/** The backend's memory; everything is gone when it ends. */
export class State {
  data!: Data;

  #keys = generateKeyPairSync('rsa', { modulusLength: 2048 });
  #lastId = 100_000;

  constructor(
    private subjects: Subject[],
    private options: SeedOptions = {},
  ) {
    this.reset();
  }

  reset(options = this.options) {
    const data: Record<string, object[]> = {};
    for (const { seed } of this.subjects)
      for (const [name, records] of Object.entries(seed?.(options) ?? {}))
        data[name] = [...(data[name] ?? []), ...(records as object[])];
    this.data = data as unknown as Data;
  }

  nextId() {
    this.#lastId += 1;
    return String(this.#lastId);
  }

  /** The user or guest that the sign-in headers belong to. Undefined when the headers are wrong or missing. */
  partyOf(headers: Headers): Party | undefined {
    const { accounts, guests } = this.data;
    const account = accounts.find(
      ({ user }) => user.email === headers['x-user-email'] && user.auth_token === headers['x-user-token'],
    );
    if (account) return { kind: 'user', id: account.user.id, account };
    const guest = guests.find(
      (one) =>
        one.code === headers['x-guest-code'] &&
        one.authentication_token === headers['x-guest-token'] &&
        !isExpired(one),
    );
    return guest && { kind: 'guest', id: guest.id, guest };
  }

  /** A signed record with which a client proves to a box that it belongs to this organisation. */
  identityFor(party: Party, publicKey: string) {
    const hours = (count: number) => new Date(Date.now() + count * 3_600_000).toISOString();
    const guest = party.kind === 'guest' ? party.guest : undefined;
    const identity = {
      organisation_id: organisationOf(party),
      ...(guest?.room_id ? { room_id: guest.room_id } : {}),
      client_public_key: publicKey,
      expires_at: hours(24 * 7),
      re_authenticate_at: hours(24),
    };
    const signature = sign('sha256', Buffer.from(JSON.stringify(identity)), this.#keys.privateKey).toString('base64');
    return { ...identity, signature };
  }
}
