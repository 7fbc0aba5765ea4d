import type { Socket } from 'socket.io-2';

export interface Person {
  name: string;
  presenter: boolean;
}

/** A client in the room. */
export interface Device extends Person {
  id: string;
  platform: string;
  features: string[];
  userId: string;
  userType: 'user' | 'guest';
  socket: Socket;
  controlRequestedAt?: number;
  /** What it last told with `set_config`. */
  config?: Record<string, unknown>;
}

export interface Display {
  id: string;
  type: 'stream' | 'video' | 'widget';
  screens: number[];
  client: { id: string; name: string; presenter: boolean; user_id: string; user_type: string };
  data: Record<string, unknown>;
}

export interface Screen {
  room_position: number;
  screen_name: string;
}

/** The box says no, and why. */
export class Refusal extends Error {
  constructor(
    reason: string,
    readonly details: object = {},
  ) {
    super(reason);
  }
}

export interface Call {
  device: Device;
  data: Record<string, unknown>;
  /** For what must reach clients only once the reply has. */
  afterReply(task: () => void): void;
}

export type Handler<Room> = (room: Room, call: Call) => object | void | Promise<object | void>;
export type Handlers<Room> = Record<string, Handler<Room>>;
