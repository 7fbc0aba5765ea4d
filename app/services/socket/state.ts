import type Room from './index.ts';
import { anyRecordP, readFields } from './shapes.ts';
import { message, type Row, type Subject } from './subject.ts';
import { subjects } from './subjects/index.ts';

export const allSubjects: Subject[] = Object.values(subjects);

/**
 * The keys of a `state` message take effect in this order: who listens to the event of an early one finds the later
 * ones as they were. Keys that aren't listed follow.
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

const place = ({ key = '' }: Row) => (ORDER.includes(key) ? ORDER.indexOf(key) : ORDER.length);

const rows = allSubjects
  .flatMap(({ state = {} }) => Object.entries(state))
  .toSorted(([, first], [, second]) => place(first) - place(second));

const shapes = Object.fromEntries(rows.flatMap(([, { key, shape }]) => (key && shape ? [[key, shape]] : [])));

/** A part of the room's state has changed. */
export const state = message(anyRecordP, (room, record) => {
  const values = readFields(room.logger, record, shapes);
  for (const [name, { changed, empty, key = '', take }] of rows.filter(([, row]) => !row.with)) {
    if (!(key in values)) continue;
    const value = values[key] ?? empty ?? null;
    if (take) {
      take(room, value);
      continue;
    }
    for (const [companion, row] of rows) {
      if (row.with === key) Object.assign(room, { [companion]: values[row.key ?? ''] ?? row.empty });
    }
    const before: unknown = Reflect.get(room, name);
    Object.assign(room, { [name]: value });
    changed?.(room, before);
  }
});

/** What holds while no box has said otherwise. */
export function emptyState(room: Room) {
  for (const [name, { empty, keeps }] of rows) {
    if (empty !== undefined && !keeps) Object.assign(room, { [name]: empty });
  }
}
