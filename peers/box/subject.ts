import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Box } from './index.ts';
import type { Socket } from './link.ts';
import type { Room, RoomOptions, State } from './room.ts';
import type { Call, Device } from './types.ts';

export type Kind = 'boolean' | 'list' | 'number' | 'record' | 'string';
/** The fields of a request, each with the kind of its value. */
export type Kinds = Record<string, Kind>;

/** The first and the last version of a request that a box lists. Empty when the box doesn't list the request. */
export type Versions = [number, number] | [];

/** A request that clients may send to the box. */
export interface Request {
  must?: Kinds;
  may?: Kinds | 'anything';
  /** When set, the box refuses the request from students. */
  isForPresenters?: true;
  /** The versions that an up-to-date box lists. Without `versions`, all boxes know the request but don't list it. */
  versions?: Versions;
  /**
   * The versions that an old box lists. If only `versions` is set, an old box refuses the request. With `[]`, it knows
   * the request but doesn't list it.
   */
  oldVersions?: Versions;
  /** Returns the fields of the reply besides `success`, or throws a `Refusal`. */
  answer: (room: Room, call: Call) => object | void | Promise<object | void>;
}

export interface Exchange {
  request: IncomingMessage;
  response: ServerResponse;
  params: Record<string, string>;
  body: any;
}

/**
 * One topic of the box, such as polls or the timer. A subject that draws on the display page has a `page.js` beside it.
 */
export interface Subject {
  /**
   * The first values of the subject's keys in the state that clients get. The subject adds their types to `State`:
   * `declare module '../room.ts' { interface State { message: Message | null } }`
   */
  state?: (options: RoomOptions) => Partial<State>;
  /** Values of the state that are computed anew each time when the whole state is sent. */
  computed?: (room: Room) => object;
  /** For keys whose value isn't the same for all devices: returns the value that a device gets. */
  seenBy?: { [Key in keyof State]?: (value: State[Key], device: Device, room: Room) => unknown };
  requests?: Record<string, Request>;
  /**
   * Handlers of the box's web server, by request: "GET reflect". They return a record, or write the response
   * themselves.
   */
  web?: Record<string, (box: Box, exchange: Exchange) => unknown>;
  /** Called when the box starts, for subjects with a server of their own. Returns a function that closes it. */
  start?: (box: Box) => () => void;

  /** Called when a client opens a link. Messages that the subject listens to here need no handshake. */
  onLink?: (box: Box, socket: Socket) => void;
  /** Called when a device has entered the room, just before it gets the state. */
  onJoin?: (room: Room, device: Device) => void;
  /** Called when a device has left the room for good, after its displays have ended. */
  onLeave?: (room: Room, device: Device) => void;
  /** Called when the displays have changed, after clients were told. */
  onDisplays?: (room: Room) => void;
  /** Called when the room is emptied, as by a power cut. The subject ends everything that it runs. */
  onEmpty?: (room: Room) => void;
  /** Called when the room is reset, after the state has got its first values again. */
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
