import type { IncomingHttpHeaders } from 'node:http';
import type { Backend } from './index.ts';
import type { Data, Party, SeedOptions, State } from './state.ts';
import type { Client } from './subjects/clients.ts';

export interface Call {
  state: State;
  params: Record<string, string>;
  query: URLSearchParams;
  /** The fields of a JSON body, of a form, or of an upload. */
  body: Record<string, any>;
  /** The unparsed body, for handlers that need an uploaded file. */
  bytes: Buffer;
  headers: IncomingHttpHeaders;
  /** The user or guest that the sign-in headers belong to. */
  party?: Party;
  /** The id of the organisation that this user or guest belongs to. */
  organisation?: string;
  /** The address of this backend, for links to its pictures and pages. */
  base: string;
  /** Tells every client of the organisation that something has changed: "sync:rooms". */
  push: (type: string, payload?: object) => void;
}

/** Answers a request: returns a record, a `Reply` or nothing, or throws a `Refusal`. */
export type Handler = (call: Call) => unknown;

/** Handlers by request, such as "GET rooms/:id". */
type Routes = Record<string, Handler>;

/** One topic of the backend, such as rooms or emergencies: its records, and the requests about them. */
export interface Subject {
  /** The records that exist when the backend starts. A subject can also add records to the lists of other subjects. */
  seed?: (options: SeedOptions) => Partial<Data>;
  /** Requests to the API that only signed-in users and guests may send. */
  routes?: Routes;
  /** Requests to the API that need no sign-in. */
  openRoutes?: Routes;
  /** Requests outside of the API, which need no sign-in: pages, pictures, proxies. */
  rootRoutes?: Routes;
  /** Called when a client opens its sync link. `push` sends to this client only. */
  onLink?: (state: State, client: Client, push: (type: string, payload?: object) => void) => void;
  /** Called when the backend starts, for subjects with a server of their own. Returns a function that closes it. */
  start?: (backend: Backend) => () => void;
}
