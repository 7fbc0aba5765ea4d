import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Box } from './index.ts';
import type { Socket } from './link.ts';
import type { Room, RoomOptions, State } from './room.ts';
import type { Call, Device } from './types.ts';

export type Kind = 'boolean' | 'list' | 'number' | 'record' | 'string';
/** The fields of a request, each with what it holds. */
export type Kinds = Record<string, Kind>;

/** First and last. */
export type Versions = [number, number] | [];

/** What a client may ask for. */
export interface Request {
  must?: Kinds;
  may?: Kinds | 'anything';
  /** Students are refused. */
  isForPresenters?: true;
  /** The versions that an up-to-date box lists. Without any, all boxes know the request but don't list it. */
  versions?: Versions;
  /** The same for an old box. Without `oldVersions` it refuses the request; with `[]` it knows but doesn't list it. */
  oldVersions?: Versions;
  /** Gives what the reply holds besides `success`; throws a `Refusal`. */
  answer: (room: Room, call: Call) => object | void | Promise<object | void>;
}

export type Control = (box: Box, body: any, params: Record<string, string>) => unknown;

export interface Exchange {
  request: IncomingMessage;
  response: ServerResponse;
  params: Record<string, string>;
  body: any;
}

/** Everything that a box does about one thing. How its page draws it is in `page.js` and `page.css` beside it. */
export interface Subject {
  /**
   * Its keys of the state that clients get, as on the first day. Their types are added to `State`:
   * `declare module '../room.ts' { interface State { message: Message | null } }`
   */
  state?: (options: RoomOptions) => Partial<State>;
  /** Keys that aren't stored, but computed each time when a client gets the whole state. */
  computed?: (room: Room) => object;
  /** Changes the value of a key for one device, when not all may see the same. */
  seenBy?: { [Key in keyof State]?: (value: State[Key], device: Device, room: Room) => unknown };
  requests?: Record<string, Request>;
  /** Requests to the box's web server, by "GET reflect". They give a record, or write to the response themselves. */
  web?: Record<string, (box: Box, exchange: Exchange) => unknown>;
  /** Steers a running box from outside, below `/control/`. */
  control?: Record<string, Control>;
  /** Called when the box starts, for servers of its own. Returns how they end. */
  start?: (box: Box) => () => void;

  /** A client has opened a link. What the subject listens to there needs no handshake. */
  onLink?: (box: Box, socket: Socket) => void;
  /** A device has entered, and gets the state in the next moment. */
  onJoin?: (room: Room, device: Device) => void;
  /** A device has left for good; its displays are gone already. */
  onLeave?: (room: Room, device: Device) => void;
  /** The displays have changed, and clients have been told. */
  onDisplays?: (room: Room) => void;
  /** The power was cut. Whatever was running ends. */
  onEmpty?: (room: Room) => void;
  /** The room is reset. The keys of the state have their first values again already. */
  onReset?: (room: Room) => void;
}

/** Keeps one value for each room. It is made when it is first needed: `const clockOf = perRoom(() => new Clock())`. */
export function perRoom<Value>(create: (room: Room) => Value) {
  const values = new WeakMap<Room, Value>();
  return (room: Room): Value => {
    const existing = values.get(room);
    if (existing) return existing;
    const value = create(room);
    values.set(room, value);
    return value;
  };
}
