/**
 * A backend for development and tests. It keeps everything in memory, and speaks the protocol of the real backend.
 * Tests start it with `startBackend()`, people with `npm start`. Each file in `subjects/` adds one topic to it.
 */
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { router } from '../routes.ts';
import { merge, readSubjects } from '../subjects.ts';
import { isNear, isOwn } from '../visitors.ts';
import { Faults } from './faults.ts';
import { RequestLog } from './log.ts';
import { found, Refusal, Reply } from './reply.ts';
import { organisationOf, State, type Party, type SeedOptions } from './state.ts';
import type { Handler, Subject } from './subject.ts';
import { SyncLink } from './sync.ts';

export { PASSWORD } from './password.ts';
export type { Fault } from './faults.ts';

/**
 * The whole object goes on to `State` as its seed options; `host` and `port` are read by
 * `start()`, `apiNamespace` by the constructor.
 */
export interface BackendOptions extends SeedOptions {
  host?: string;
  /**
   * Left out, it is 0: the system picks a free port, so several backends can run side by side.
   * `url` then holds the real number.
   */
  port?: number;
  /**
   * Written without a slash at either end, as the constructor adds both: `api/v1` becomes
   * `/api/v1/`.
   */
  apiNamespace?: string;
}

/**
 * A header of the client that is missing here fails the browser's preflight, and the request
 * itself is never sent.
 */
const ALLOWED_HEADERS = [
  'Authorization',
  'Content-Type',
  'X-User-Email',
  'X-User-Token',
  'X-Guest-Code',
  'X-Guest-Token',
  'x-duru-s3-url',
  'x-duru-s3-key',
  'x-duru-country-code',
].join();

/** The text fields of an upload. Handlers that need the uploaded file read `bytes`. */
const formFields = (text: string) =>
  [...text.matchAll(/name="([^"]+)"\r\n\r\n([^\r]*)/g)].map(([, name = '', value = '']) => [name, value] as const);

/**
 * Joins the raw bytes before anything decodes them, so a character split between two chunks stays
 * whole. If the sender goes away, the loop throws and `failure` deals with it.
 */
async function readBytes(request: IncomingMessage) {
  const chunks: Buffer[] = [];
  for await (const chunk of request) chunks.push(chunk as Buffer);
  return Buffer.concat(chunks);
}

/**
 * Reads the body by its content type. An empty body gives `{}` before the type matters, so
 * `JSON.parse` never sees empty text. What is neither multipart nor JSON is read as a form:
 * `a=1&b=2` gives `{ a: '1', b: '2' }`.
 */
function fieldsOf(bytes: Buffer, type = ''): Record<string, unknown> {
  const text = bytes.toString();
  if (!text) return {};
  if (type.includes('multipart')) return Object.fromEntries(formFields(text));
  // `null` is valid JSON; without the fallback, handlers would fail when they read a field of it.
  if (type.includes('json')) return (JSON.parse(text) ?? {}) as Record<string, unknown>;
  return Object.fromEntries(new URLSearchParams(text));
}

/** A request that can't be read, or whose sender has gone, must not end the backend for everybody else. */
function failure(error: Error) {
  // Broken JSON raises a SyntaxError and a malformed percent sequence a URIError. Both are the
  // sender's mistake, hence 400 and no line on the console.
  const unreadable = error instanceof SyntaxError || error instanceof URIError;
  if (!unreadable && error.message !== 'aborted') console.error('[backend]', error);
  return { status: unreadable ? 400 : 500, answer: { error: error.message } as unknown };
}

/**
 * Joins the state, the log, the faults and the sync link to one HTTP server. Nothing listens
 * before `start()`. A request passes through `#answer`, which deals with headers and output, then
 * `#reply`, which logs it and applies faults, then `#find`, which picks the handler.
 */
export class Backend {
  log = new RequestLog();
  faults = new Faults();
  state: State;
  sync: SyncLink;
  url = '';

  // The client sends the context of a crash in the address of its request, which can be many kilobytes long.
  readonly http = createServer({ maxHeaderSize: 1024 * 1024 }, (request, response) => {
    void this.#answer(request, response);
  });

  /**
   * Starts and ends with a slash, so cutting it off `/api/v1/rooms` leaves `rooms`, the form that
   * routes and faults are written in.
   */
  #prefix: string;
  #routes;
  #openRoutes;
  #rootRoutes;
  /**
   * What the `start` hooks of the subjects returned; `close()` calls and empties it.
   */
  #endings: (() => void)[] = [];

  constructor(
    private subjects: Subject[],
    private options: BackendOptions,
  ) {
    this.#prefix = `/${options.apiNamespace ?? 'api/v1'}/`;
    this.#routes = router<Handler>(merge(subjects.map(({ routes }) => routes)));
    this.#openRoutes = router<Handler>(merge(subjects.map(({ openRoutes }) => openRoutes)));
    this.#rootRoutes = router<Handler>(merge(subjects.map(({ rootRoutes }) => rootRoutes)));
    this.state = new State(subjects, options);
    this.sync = new SyncLink(this, (client, push) => {
      for (const { onLink } of subjects) onLink?.(this.state, client, push);
    });
  }

  async start() {
    const { host = '127.0.0.1', port = 0 } = this.options;
    // A port that is taken raises `error` instead of calling `resolve`; the listener turns that
    // into a rejected promise.
    await new Promise<void>((resolve, reject) => this.http.once('error', reject).listen(port, host, resolve));
    this.url = `http://${host}:${(this.http.address() as AddressInfo).port}`;
    // Runs after `url` is set, so that a subject can read the address in its hook. A hook that is
    // missing or returns nothing adds no ending.
    this.#endings = this.subjects.flatMap(({ start }) => start?.(this) ?? []);
    return this;
  }

  async close() {
    // `splice(0)` empties the list as it hands it out, so a second `close()` ends nothing twice.
    for (const end of this.#endings.splice(0)) end();
    this.http.closeAllConnections();
    await this.sync.close();
  }

  /** Finds the user with this token. Boxes ask for it before they let a client into a room. */
  personOf = (email: string, token: string) => {
    // Uses the same lookup as ordinary requests; the names are in lower case because Node delivers
    // headers that way.
    const party = this.state.partyOf({ 'x-user-email': email, 'x-user-token': token });
    if (party?.kind !== 'user') return undefined;
    const { is_presenter: presenter, name } = party.account.user;
    return { name, presenter };
  };

  /** The part of an emergency that displays show. The caller must know the emergency's token. */
  alertOf = (id: string, token: string) => {
    const { emergencies } = this.state.data;
    const emergency = emergencies.find((one) => one.id === id && one.authentication_token === token);
    if (!emergency) return undefined;
    const { category, client_message, emergency_type_id, is_device_alert, is_display_alert } = emergency;
    const { message, splash_url, user_id } = emergency;
    const alert = { id, category, client_message, emergency_type_id, is_device_alert, is_display_alert };
    return { ...alert, message, splash_url, user_id, acknowledged_at: null };
  };

  /** Changes a record, as if another user had done it, and tells the clients. */
  async change(list: string, id: string, changes: object) {
    // Accounts have no `id` of their own, so they are set apart and `users` stands for the `user`
    // inside each. An unknown list counts as empty and ends in the 404 of `found`.
    const { accounts, ...lists } = this.state.data;
    const records: { id: string }[] =
      list === 'users'
        ? accounts.map(({ user }) => user)
        : ((lists as unknown as Record<string, { id: string }[]>)[list] ?? []);
    const record = Object.assign(found(records.find((one) => one.id === id)), changes);
    const { organisation_id } = record as { organisation_id?: string };
    // `users` gives `sync:user`, `room_groups` gives `sync:room-groups`.
    const type = list === 'users' ? 'user' : list.replaceAll('_', '-');
    await this.sync.push(`sync:${type}`, undefined, organisation_id);
    return record;
  }

  async #answer(request: IncomingMessage, response: ServerResponse) {
    const { method = 'GET', headers } = request;
    if (!isNear(headers)) return void response.writeHead(403).end();
    // `request.url` holds just the path and query; the invented host makes it a full address that
    // `URL` can parse.
    const url = new URL(`http://backend${request.url}`);
    // Errors need these headers too: without them the browser hides the answer from the client.
    response.setHeader('Access-Control-Allow-Origin', headers.origin ?? '*');
    response.setHeader('Access-Control-Allow-Headers', ALLOWED_HEADERS);
    response.setHeader('Access-Control-Allow-Methods', 'GET, POST, PUT, PATCH, DELETE');
    response.setHeader('Access-Control-Max-Age', '600');
    // The analytics library asks the browser to send cookies. There are none, but the browser wants them to be allowed.
    if (url.pathname.startsWith('/proxy/')) response.setHeader('Access-Control-Allow-Credentials', 'true');
    // Preflights end here, before `#reply`, so they are neither logged nor hit by faults.
    if (method === 'OPTIONS') return void response.writeHead(204).end();

    const { status, answer } = await this.#reply(method, url, request).catch(failure);
    if (answer instanceof Reply) {
      // Headers given to `writeHead` win over those set earlier. That is how a hidden proxy page
      // replaces the allowed origin with an empty one.
      response.writeHead(answer.status, { 'Content-Type': answer.type, ...answer.headers }).end(answer.body);
    } else if (answer === undefined) response.writeHead(204).end();
    else response.writeHead(status, { 'Content-Type': 'application/json' }).end(JSON.stringify(answer));
  }

  async #reply(method: string, url: URL, request: IncomingMessage): Promise<{ status: number; answer: unknown }> {
    const { headers } = request;
    const bytes = await readBytes(request);
    const body = fieldsOf(bytes, headers['content-type']);
    // These two are answered before `log.add`, so reading the log doesn't add to it.
    const shown = new Map<string, unknown>([
      ['/control/log', this.log.entries],
      ['/control/mails', this.state.data.mails],
    ]).get(url.pathname);
    if (shown) return isOwn(headers) ? { status: 200, answer: shown } : { status: 403, answer: {} };

    const inApi = url.pathname.startsWith(this.#prefix);
    const path = url.pathname.slice(inApi ? this.#prefix.length : 1);
    const party = this.state.partyOf(headers);
    // Logged before faults and handlers, so a request that hangs shows up too, without a status.
    // `add` returns the stored entry itself, which is why setting `entry.status` later completes
    // the log.
    const entry = this.log.add({ method, path, query: Object.fromEntries(url.searchParams), headers, body });
    try {
      // Comes before the routing, so a fault can also hit a path that has no route.
      const fault = await this.faults.apply(method, path);
      if (fault) {
        entry.status = fault.status;
        return { status: fault.status, answer: fault };
      }
      const { handler, params } = this.#find(`${method} ${path}`, inApi, party, headers);
      const organisation = party && organisationOf(party);
      const push = (type: string, payload?: object) => void this.sync.push(type, payload, organisation);
      const base = `http://${headers.host}`;
      const { state } = this;
      const answer = await handler({
        state,
        params,
        query: url.searchParams,
        body,
        bytes,
        headers,
        party,
        organisation,
        base,
        push,
      });
      // Mirrors `#answer`, which sends 204 for `undefined` whatever status it is given.
      entry.status = answer instanceof Reply ? answer.status : answer === undefined ? 204 : 200;
      return { status: 200, answer };
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      entry.status = error.status;
      return { status: error.status, answer: error.body };
    }
  }

  /**
   * The order decides the answer. Outside the prefix only root routes count. Inside it, a token
   * that fits nobody gives 401 even on open routes, then come open routes, then the others. An
   * unknown endpoint gives 404 to strangers too, since that check precedes the one for a party.
   */
  #find(request: string, inApi: boolean, party: Party | undefined, headers: IncomingMessage['headers']) {
    const unknown = new Refusal(404, { error: `No such endpoint: ${request}` });
    if (!inApi) {
      const match = this.#rootRoutes(request);
      if (match) return match;
      throw unknown;
    }
    const wrongPair = !party && (headers['x-user-token'] ?? headers['x-guest-token']) !== undefined;
    if (wrongPair) throw new Refusal(401, { error: 'You need to sign in again.' });
    const open = this.#openRoutes(request);
    if (open) return open;
    const match = this.#routes(request);
    if (!match) throw unknown;
    if (!party) throw new Refusal(401, { error: 'You need to sign in or sign up before continuing.' });
    return match;
  }
}

export async function startBackend(options: BackendOptions = {}) {
  // Resolved against this module, so the working directory doesn't matter.
  const subjects = await readSubjects<Subject>(new URL('subjects/', import.meta.url));
  return new Backend([...subjects.values()], options).start();
}
