import { randomUUID, verify } from 'node:crypto';
import { checkFields } from './fields.ts';
import type { Room } from './room.ts';
import type { Kinds, Request } from './subject.ts';
import { Refusal, type Fields, type Person } from './types.ts';

/** Finds the user with this e-mail address and token. Boxes ask the backend for this. */
export type People = (email: string, token: string) => Person | undefined;

const ARRIVAL: Kinds = {
  features: 'list',
  platform: 'string',
  room_code: 'string',
  session_id: 'string',
  stream: 'string',
  token: 'string',
};
const PROOF: Kinds = { challenge: 'string', client_id: 'string', identity: 'record' };

const USER = {
  must: { ...ARRIVAL, email: 'string' },
  may: { ...PROOF, issue_room_code_token: 'boolean', room_code_token: 'string' },
} satisfies Pick<Request, 'may' | 'must'>;
const GUEST = {
  must: { ...ARRIVAL, code: 'string' },
  may: { ...PROOF, name: 'string' },
} satisfies Pick<Request, 'may' | 'must'>;

/** Decides which clients may enter the room. Its settings can change at any time, and hold for the next client. */
export class Door {
  /** When true, clients must sign a text with the key that their identity names. */
  asksForSignature = false;
  /** When set, nobody may enter, and clients get this reason: "chain_broken", "later", "permission" … */
  refusal: string | null = null;

  #challenges = new Map<string, string>();
  #tokens = new Set<string>();

  constructor(
    private room: Room,
    private people: People,
  ) {}

  /** The code that the displays show. Clients in the room are told when it changes. */
  get roomCode() {
    return this.room.state.room_code;
  }

  set roomCode(room_code: string | null) {
    this.room.set({ room_code });
  }

  reset() {
    this.asksForSignature = false;
    this.refusal = null;
    this.#challenges.clear();
    this.#tokens.clear();
  }

  /** Returns the person, and sometimes a token: with it, this device needs no room code any more. */
  enter(handshake: Fields, isGuest: boolean) {
    checkFields(isGuest ? GUEST : USER, handshake);
    if (this.refusal) throw new Refusal(this.refusal);
    if (this.asksForSignature) this.#checkSignature(handshake);
    if (this.roomCode !== null) this.#checkCode(handshake, isGuest);
    const person = isGuest
      ? { name: typeof handshake.name === 'string' ? handshake.name : 'Guest', presenter: false }
      : this.people(String(handshake.email), String(handshake.token));
    if (!person) throw new Refusal('unauthenticated');
    if (isGuest || handshake.issue_room_code_token !== true) return { person };
    const room_code_token = randomUUID();
    this.#tokens.add(room_code_token);
    return { person, room_code_token };
  }

  #checkSignature(handshake: Fields) {
    const device = String(handshake.session_id);
    if (isSigned(this.#challenges.get(device), handshake)) return;
    const next = randomUUID();
    this.#challenges.set(device, next);
    throw new Refusal('challenge', { challenge: next });
  }

  #checkCode({ room_code, room_code_token }: Fields, isGuest: boolean) {
    if (room_code === this.roomCode || this.#tokens.has(String(room_code_token))) return;
    throw new Refusal('room_code', isGuest ? {} : { has_room_code_token_support: true });
  }
}

/** Whether a message carries the signature of this challenge, made with the key that its identity names. */
export function isSigned(challenge: string | undefined, { challenge: signature, identity }: Fields) {
  const key = (identity as { client_public_key?: string } | undefined)?.client_public_key;
  if (!challenge || !key || typeof signature !== 'string') return false;
  return verify('sha256', Buffer.from(challenge), key, Buffer.from(signature, 'base64'));
}
