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
  /** The fields of the device's last `set_config` request. */
  config?: Record<string, unknown>;
  /** The ids of the displays whose statistics the device wants. */
  follows: Set<string>;
}

export interface Display {
  id: string;
  type: 'stream' | 'video' | 'widget';
  screens: number[];
  client: { id: string; name: string; presenter: boolean; user_id: string; user_type: string };
  data: Record<string, unknown>;
}

/** One of a room's screens, as the backend lists them. */
export interface Screen {
  room_position: number;
  screen_name: string;
}

/** Thrown when the box refuses a request. The message is the `reason` in the reply. */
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
  /** Runs a task after the reply is sent. */
  afterReply(task: () => void): void;
}
