import { organisationOf as organisationOfParty, type Party, type State } from '../state.ts';

export interface Call {
  state: State;
  params: Record<string, string>;
  /** Query and form text alike; lists by their name without brackets. */
  query: URLSearchParams;
  body: Record<string, any>;
  /** Whoever the header pair stands for. */
  party?: Party;
  /** Where this backend is reached: pictures and pages need whole addresses. */
  base: string;
  /** Tells every client of the organisation that something has changed. */
  push: (type: string, payload?: object) => void;
}

export type Handler = (call: Call) => unknown;

/** "GET rooms/:id" and what answers it. */
export type Routes = Record<string, Handler>;

export const organisationOf = ({ party }: Call) => party && organisationOfParty(party);
