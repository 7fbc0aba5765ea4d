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
  socket: { emit(name: string, ...values: unknown[]): unknown };
  controlRequestedAt?: number;
  /** The last `set_config`. */
  config?: Record<string, unknown>;
  /** The displays whose statistics it follows. */
  follows: Set<string>;
}

export interface Display {
  id: string;
  type: 'stream' | 'video' | 'widget';
  screens: number[];
  client: { id: string; name: string; presenter: boolean; user_id: string; user_type: string };
  data: Record<string, unknown>;
}

/** One of a room's displays, as the backend lists them. */
export interface Screen {
  room_position: number;
  screen_name: string;
}

/** The box refuses a request. The message is the `reason` in its reply. */
export class Refusal extends Error {
  constructor(
    reason: string,
    readonly details: object = {},
  ) {
    super(reason);
  }
}

export type Fields = Record<string, unknown>;

export interface Call {
  device: Device;
  data: Fields;
  /** Runs a task when the reply is sent. */
  afterReply(task: () => void): void;
}
