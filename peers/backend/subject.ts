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
  /** The body as it came, for the bytes of an upload. */
  bytes: Buffer;
  headers: IncomingHttpHeaders;
  /** The user or guest that the sign-in headers belong to. */
  party?: Party;
  /** The id of its organisation. */
  organisation?: string;
  /** Where this backend is reached: pictures and pages need whole addresses. */
  base: string;
  /** Tells every client of the organisation that something has changed: "sync:rooms". */
  push: (type: string, payload?: object) => void;
}

/** Gives the record to answer with, a `Reply`, or nothing; throws a `Refusal`. */
export type Handler = (call: Call) => unknown;

/** "GET rooms/:id" and what answers it. */
export type Routes = Record<string, Handler>;

type Texts = Record<string, Partial<Record<'de' | 'fr' | 'pt', string>>>;

export type Control = (backend: Backend, body: any, params: Record<string, string>) => unknown;

/** Everything that the backend does about one thing. */
export interface Subject {
  /** Its records on the first day. Lists of the same name are joined, so a subject can bring people and rooms too. */
  seed?: (options: SeedOptions) => Partial<Data>;
  /** Requests below the API's address, from whoever is signed in. */
  routes?: Routes;
  /** The same, from anybody. */
  openRoutes?: Routes;
  /** Requests below the server's own address, from anybody: pages, pictures, proxies. */
  rootRoutes?: Routes;
  /** Other languages for the texts of its refusals, by the English one: `{ 'Not found': { de: 'Nicht gefunden' } }`. */
  texts?: Texts;
  /** Steers a running backend from outside, below `/control/`. */
  control?: Record<string, Control>;
  /** Called when a client opens its sync link, with what reaches this client alone. */
  onLink?: (state: State, client: Client, push: (type: string, payload?: object) => void) => void;
  /** Called when the backend starts, for sockets of its own. Returns how they end. */
  start?: (backend: Backend) => () => void;
}
