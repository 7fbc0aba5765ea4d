import type SocketService from './index.ts';
import { anyRecordP } from '../../lib/validation/index.ts';
import { readFields } from '../../lib/validation/tolerant.ts';
import { message, type Row, type Subject } from './subject.ts';
import { subjects } from './subjects/index.ts';

export const allSubjects: Subject[] = Object.values(subjects);

/**
 * The client handles the values of a `state` message one after the other, in this order. When it raises the event of
 * one value, the values further down are still the old ones. Values that aren't listed come last.
 */
const ORDER = [
  'access_mode',
  'room_code',
  'control_id',
  'transferring',
  'display_list',
  'control_list',
  'link',
  'link_v2',
  'message',
  'timer',
  'privacy_mode',
  'chain_echo',
  'control_requests',
  'emergency',
  'room_mute',
  'question',
  'instant_poll',
  'continuous_poll',
  'poll_templates',
  'poll_emojis',
  'portrait_mode',
  'student_lock',
  'presenter_lock',
  'signage_lock',
  'quadrants',
  'signage_disable',
  'enable_quadrants',
  'activeApplet',
  'applets',
  'enable_applets',
  'usb_access',
  'enable_usb_passthrough',
  'thumbnail_urls',
];

const place = ({ key = '', with: main = key }: Row) => (ORDER.includes(main) ? ORDER.indexOf(main) : ORDER.length);

/**
 * The entries of the `state` objects in all files of `subjects/`, sorted by `ORDER`. An entry that has `with` belongs
 * to a main entry and comes before it, so its value is already new when the main entry's `changed` function runs.
 */
const rows = allSubjects
  .flatMap(({ state = {} }) => Object.entries(state))
  .sort(([, first], [, second]) => place(first) - place(second) || (first.with ? 0 : 1) - (second.with ? 0 : 1));

const shapes = Object.fromEntries(rows.flatMap(([, { key, shape }]) => (key && shape ? [[key, shape]] : [])));

/** Handles the `state` message, with which the box sends the room's state, or the parts of it that have changed. */
export const state = message(anyRecordP, (socket, record) => {
  const values = readFields(record, shapes);
  for (const [name, { changed, empty = null, key = '', take, with: main = key }] of rows) {
    if (!(main in values)) continue;
    const value = values[key] ?? empty;
    if (take) {
      take(socket, value);
      continue;
    }
    const before: unknown = Reflect.get(socket, name);
    Reflect.set(socket, name, value);
    changed?.(socket, before);
  }
});

/**
 * Resets what the client knows of the room, because the connection to the room's box has ended. Values that are marked
 * with `keeps` stay.
 */
export function emptyState(socket: SocketService) {
  for (const [name, { empty, keeps }] of rows) {
    if (empty !== undefined && !keeps) Reflect.set(socket, name, empty);
  }
}
