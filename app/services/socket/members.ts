import { tracked } from '@glimmer/tracking';
import type Owner from '@ember/owner';
import type { Validator } from '../../lib/validation/index.ts';
import type SocketService from './index.ts';
import Link from './link.ts';
import { allSubjects } from './state.ts';
import type { subjects } from './subjects/index.ts';

// The members of the room link take their types from the tables.

type ValueOf<Of> = Of extends { shape: Validator<infer Value>; empty: infer Empty }
  ? Value | (Empty extends null ? null : never)
  : Of extends { empty: infer Empty }
    ? Empty
    : never;

type Fields<Rows> = {
  [Name in keyof Rows as Rows[Name] extends { empty: unknown } ? Name : never]: ValueOf<Rows[Name]>;
};

type Getters<Table> = {
  readonly [Name in keyof Table]: Table[Name] extends (room: never) => infer Value ? Value : never;
};

type Methods<Table> = {
  [Name in keyof Table]: Table[Name] extends (room: never, ...values: infer Values) => infer Outcome
    ? (...values: Values) => Outcome
    : never;
};

type MembersOf<Of> = (Of extends { state: infer Rows } ? Fields<Rows> : unknown) &
  (Of extends { getters: infer Table } ? Getters<Table> : unknown) &
  (Of extends { methods: infer Table } ? Methods<Table> : unknown);

/** The members of all subjects together: functions that take one each are a function that takes all. */
type AllMembers<Of> = (Of extends unknown ? (members: MembersOf<Of>) => void : never) extends (
  members: infer Members,
) => void
  ? Members
  : never;

type Subjects = typeof subjects;

/** The link to a room with the members of all subjects. */
export function linkWithSubjects(): new (owner: Owner) => Link & AllMembers<Subjects[keyof Subjects]>;
export function linkWithSubjects(): new (owner: Owner) => Link {
  class LinkWithSubjects extends Link {}
  const { prototype } = LinkWithSubjects;
  for (const { getters = {}, methods = {}, state = {} } of allSubjects) {
    for (const [name, { empty }] of Object.entries(state)) {
      if (empty === undefined) continue;
      // A copy for each link, so that lists and records aren't shared.
      const initializer = () => structuredClone(empty);
      const descriptor = { configurable: true, enumerable: true, initializer, writable: true };
      Object.defineProperty(prototype, name, tracked(prototype, name, descriptor) ?? {});
    }
    for (const [name, read] of Object.entries(getters)) {
      Object.defineProperty(prototype, name, {
        configurable: true,
        get(this: SocketService) {
          return read(this);
        },
      });
    }
    for (const [name, run] of Object.entries(methods)) {
      Object.defineProperty(prototype, name, {
        configurable: true,
        value(this: SocketService, ...values: never[]) {
          return run(this, ...values);
        },
        writable: true,
      });
    }
  }
  return LinkWithSubjects;
}
