import type { Result, Validator } from '../../lib/validation/index.ts';
import type SocketService from './index.ts';

/** One line of a subject's `state`: a member of the room link, and how the box's `state` messages fill it. */
export interface Row {
  /** The box's name for it. A row without a key is changed by this client alone. */
  key?: string;
  /** Another key that this one comes with: when that one comes alone, this one goes back to `empty`. */
  with?: string;
  shape?: Validator<unknown>;
  /** What holds until the box has said something, and again after each lost link. */
  empty?: unknown;
  /** The value outlives a lost link. */
  keeps?: boolean;
  /** Runs after the new value is stored. */
  changed?(socket: SocketService, before: unknown): void;
  /** Runs in place of storing the value. Without `empty`, the row makes no member. */
  take?(socket: SocketService, value: unknown): void;
}

export type Message = (socket: SocketService, record: unknown) => Result<unknown>;

/** What a file in `subjects/` may export. */
export interface Subject {
  state?: Record<string, Row>;
  getters?: Record<string, (socket: SocketService) => unknown>;
  methods?: Record<string, (socket: SocketService, ...values: never[]) => unknown>;
  messages?: Record<string, Message>;
  /** The link was lost or closed; the state is empty by now. */
  linkLost?(socket: SocketService): void;
  /** The user has left the room. */
  roomLeft?(socket: SocketService): void;
}

/** A member that only this client changes: `field<string | null>(null)`. */
export const field = <Value>(empty: Value) => ({ empty });

/** A member that only this client changes, and that outlives a lost link. */
export const keptField = <Value>(empty: Value) => ({ empty, keeps: true });

/** What the box sends besides `state`. A record of another shape is dropped. */
export const message =
  <Value>(shape: Validator<Value>, take: (socket: SocketService, record: Value) => void): Message =>
  (socket, record) => {
    const result = shape(record);
    if (result.success) take(socket, result.value);
    return result;
  };
