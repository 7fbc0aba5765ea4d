import type { Party, State } from '../state.ts';

export interface Call {
  state: State;
  params: Record<string, string>;
  /** Query and form text alike; lists by their name without brackets. */
  query: URLSearchParams;
  body: Record<string, any>;
  /** Whoever the header pair stands for. */
  party?: Party;
  /** Tells every client of the organisation that something has changed. */
  push: (type: string) => void;
}

export type Handler = (call: Call) => unknown;

/** "GET rooms/:id" and what answers it. */
export type Routes = Record<string, Handler>;

export const organisationOf = ({ party }: Call) =>
  party?.kind === 'guest' ? party.guest.organisation_id : party?.account.organisation_id;
