import { tracked } from '@glimmer/tracking';
import type Owner from '@ember/owner';
import type { Validator } from '../../lib/validation/index.ts';
import type SocketService from './index.ts';
import Link from './link.ts';
import { allSubjects } from './state.ts';
import type { subjects } from './subjects/index.ts';

// The types of the room link's members follow from the tables in `subjects/`.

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

/**
 * One type with all members that the files in `subjects/` define. TypeScript joins the types that it infers from the
 * arguments of several functions.
 */
type AllMembers<Of> = (Of extends unknown ? (members: MembersOf<Of>) => void : never) extends (
  members: infer Members,
) => void
  ? Members
  : never;

type Subjects = typeof subjects;

type NamesOf<Of> = Of extends unknown ? keyof MembersOf<Of> : never;

type NamesInTwo = {
  [Name in keyof Subjects]: NamesOf<Subjects[Name]> & NamesOf<Subjects[Exclude<keyof Subjects, Name>]>;
}[keyof Subjects];

// If two subjects have a member of the same name, the compiler reports an error here that shows the name.
null satisfies [NamesInTwo] extends [never] ? null : { 'two subjects have': NamesInTwo };

/**
 * Makes the class for the client's link to a room's box: the class `Link` with the members that the files in
 * `subjects/` define.
 */
export function linkWithSubjects(): new (owner: Owner) => Link & AllMembers<Subjects[keyof Subjects]>;
export function linkWithSubjects(): new (owner: Owner) => Link {
  class LinkWithSubjects extends Link {}
  const { prototype } = LinkWithSubjects;
  const define = (name: string, descriptor: PropertyDescriptor) => {
    if (Object.hasOwn(prototype, name)) throw new Error(`Two subjects have "${name}".`);
    Object.defineProperty(prototype, name, { configurable: true, ...descriptor });
  };
  for (const { getters = {}, methods = {}, state = {} } of allSubjects) {
    for (const [name, { empty }] of Object.entries(state)) {
      if (empty === undefined) continue;
      // Each link needs its own copy of the empty value. Otherwise two links would change the same list or record.
      const initializer = () => structuredClone(empty);
      const descriptor = { configurable: true, enumerable: true, initializer, writable: true };
      define(name, tracked(prototype, name, descriptor) ?? {});
    }
    for (const [name, read] of Object.entries(getters)) {
      define(name, {
        get(this: SocketService) {
          return read(this);
        },
      });
    }
    for (const [name, run] of Object.entries(methods)) {
      define(name, {
        value(this: SocketService, ...values: never[]) {
          return run(this, ...values);
        },
        writable: true,
      });
    }
  }
  return LinkWithSubjects;
}
