import type { Result, Validator } from '../../lib/validation/index.ts';
import type SocketService from './index.ts';

/**
 * One entry of a subject's `state`. It describes a value that comes with the box's `state` messages, or one that the
 * client's own code sets.
 */
export interface Row {
  /**
   * The value's name in the box's `state` messages. An entry without a key describes a value that these messages don't
   * bring: the client's own code sets it.
   */
  key?: string;
  /**
   * The key of the main value that this value belongs to. When the main value comes alone, this one becomes `empty`.
   */
  with?: string;
  shape?: Validator<unknown>;
  /**
   * The first value of the member that this entry adds to `SocketService`. The member gets this value again when the
   * connection is lost, unless `keeps` is true. An entry without `empty` adds no member.
   */
  empty?: unknown;
  /** The member keeps its value when the connection to the box is lost. */
  keeps?: boolean;
  /**
   * The client calls this function after it has stored a value from the box's `state` message, even if the value is the
   * same as before.
   */
  changed?(socket: SocketService, before: unknown): void;
  /** Gets the value that a `state` message has brought. The client then doesn't store the value by itself. */
  take?(socket: SocketService, value: unknown): void;
}

export type Message = (socket: SocketService, record: unknown) => Result<unknown>;

/** The exports of a file in `subjects/` that the room link uses. */
export interface Subject {
  state?: Record<string, Row>;
  getters?: Record<string, (socket: SocketService) => unknown>;
  methods?: Record<string, (socket: SocketService, ...values: never[]) => unknown>;
  messages?: Record<string, Message>;
  /**
   * Runs each time after the connection to the box was lost or closed, and again before a new one is opened. The state
   * has been reset by then.
   */
  linkLost?(socket: SocketService): void;
  /** Runs when the user has left the room. */
  roomLeft?(socket: SocketService): void;
  /**
   * Runs when the user enters another room, or signs out. Until then, they can return to the room, for example after an
   * alarm, and go on with what they were writing.
   */
  roomForgotten?(socket: SocketService): void;
}

/** A member that the client's own code sets, not the box's `state` messages: `field<string | null>(null)`. */
export const field = <Value>(empty: Value) => ({ empty });

/**
 * A member of `SocketService` that the client's own code sets. It keeps its value when the connection to the box is
 * lost.
 */
export const keptField = <Value>(empty: Value) => ({ empty, keeps: true });

/** Makes the handler of a message from the box. `take` runs only if the record has the right shape. */
export const message =
  <Value>(shape: Validator<Value>, take: (socket: SocketService, record: Value) => void): Message =>
  (socket, record) => {
    const result = shape(record);
    if (result.success) take(socket, result.value);
    return result;
  };
