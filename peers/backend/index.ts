/**
 * A backend for development and for tests: the whole of it in memory, on the wire as the real one.
 * `startBackend()` from a test, `npm start` for a person.
 */
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { control } from './control.ts';
import { Faults } from './faults.ts';
import { RequestLog } from './log.ts';
import { FILES, Picture } from './pictures.ts';
import { Refusal, found } from './reply.ts';
import { route } from './routes/index.ts';
import { rootAnswer } from './routes/root.ts';
import type { SeedOptions } from './seeds/index.ts';
import { organisationOf, State } from './state.ts';
import { SyncLink } from './sync.ts';

export { PASSWORD } from './seeds/index.ts';
export type { Fault } from './faults.ts';

export interface BackendOptions extends SeedOptions {
  host?: string;
  port?: number;
  apiNamespace?: string;
}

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

/** The sync message that goes with a change of each list. */
const SYNC_TYPES: Record<string, string> = {
  rooms: 'sync:rooms',
  room_groups: 'sync:room-groups',
  organisations: 'sync:organisations',
  messages: 'sync:messages',
  users: 'sync:user',
};

/** The named texts of an upload; the file itself is of no interest here. */
const formFields = (text: string) =>
  [...text.matchAll(/name="([^"]+)"\r\n\r\n([^\r]*)/g)].map(([, name = '', value = '']) => [name, value] as const);

async function readBody(request: IncomingMessage) {
  const chunks: Buffer[] = [];
  for await (const chunk of request) chunks.push(chunk as Buffer);
  const text = Buffer.concat(chunks).toString();
  if (!text) return {};
  const type = request.headers['content-type'] ?? '';
  if (type.includes('multipart')) return Object.fromEntries(formFields(text));
  if (type.includes('json')) return (JSON.parse(text) ?? {}) as Record<string, unknown>;
  return Object.fromEntries(new URLSearchParams(text));
}

/** One request that can't be read, or whose sender has gone, is no reason to end for everybody. */
function failure(error: Error) {
  const unreadable = error instanceof SyntaxError || error instanceof URIError;
  if (!unreadable && error.message !== 'aborted') console.error('[backend]', error);
  return { status: unreadable ? 400 : 500, body: { error: error.message } };
}

export class Backend {
  log = new RequestLog();
  faults = new Faults();
  state: State;
  url = '';

  // Crash reports travel in the address, many kilobytes long.
  #http = createServer({ maxHeaderSize: 1024 * 1024 }, (request, response) => void this.#answer(request, response));
  sync: SyncLink;

  constructor(readonly options: BackendOptions) {
    this.state = new State(options);
    this.sync = new SyncLink(this.#http, this.state, this.log);
  }

  async start() {
    const { host = '127.0.0.1', port = 0 } = this.options;
    await new Promise<void>((resolve, reject) => this.#http.once('error', reject).listen(port, host, resolve));
    this.url = `http://${host}:${(this.#http.address() as AddressInfo).port}`;
    return this;
  }

  async close() {
    this.#http.closeAllConnections();
    await this.sync.close();
  }

  /** Whom a token belongs to. Rooms' boxes ask before they let somebody in. */
  personOf = (email: string, token: string) => {
    const party = this.state.partyOf({ 'x-user-email': email, 'x-user-token': token });
    if (party?.kind !== 'user') return undefined;
    const { is_presenter: presenter, name } = party.account.user;
    return { name, presenter };
  };

  /** Changes a record as somebody else would, and tells the clients. */
  async change(type: string, id: string, changes: object) {
    const { accounts, ...lists } = this.state.data;
    const records: { id: string }[] =
      type === 'users' ? accounts.map(({ user }) => user) : ((lists as Record<string, { id: string }[]>)[type] ?? []);
    const record = Object.assign(found(records.find((one) => one.id === id)), changes);
    const { organisation_id } = record as { organisation_id?: string };
    await this.sync.push(SYNC_TYPES[type] ?? `sync:${type}`, undefined, organisation_id);
    return record;
  }

  async #answer(request: IncomingMessage, response: ServerResponse) {
    const { method = 'GET', headers } = request;
    const url = new URL(`http://backend${request.url}`);
    // On every answer: an error without these would reach the client as no answer at all.
    response.setHeader('Access-Control-Allow-Origin', headers.origin ?? '*');
    response.setHeader('Access-Control-Allow-Headers', ALLOWED_HEADERS);
    response.setHeader('Access-Control-Allow-Methods', 'GET, POST, PUT, PATCH, DELETE');
    response.setHeader('Access-Control-Max-Age', '600');
    // The analytics client sends its requests with credentials, though there are none.
    if (url.pathname.startsWith('/proxy/')) response.setHeader('Access-Control-Allow-Credentials', 'true');
    if (method === 'OPTIONS') return void response.writeHead(204).end();

    const file = FILES[url.pathname];
    if (file) return void response.writeHead(200, { 'Content-Type': file.type }).end(file.text);

    const { status, body } = await this.#reply(method, url, request).catch(failure);
    if (body instanceof Picture) return void response.writeHead(status, { 'Content-Type': body.type }).end(body.text);
    response.statusCode = body === undefined ? 204 : status;
    if (body !== undefined) response.setHeader('Content-Type', 'application/json');
    response.end(body === undefined ? undefined : JSON.stringify(body));
  }

  async #reply(method: string, url: URL, request: IncomingMessage): Promise<{ status: number; body?: unknown }> {
    const { headers } = request;
    const body = await readBody(request);
    const steering = /^\/control\/(.*)$/.exec(url.pathname)?.[1];
    if (steering !== undefined) {
      const answer = await control(this, method, steering, body);
      return answer === undefined ? { status: 404, body: {} } : { status: 200, body: answer };
    }

    const prefix = `/${this.options.apiNamespace ?? 'api/v1'}/`;
    const inApi = url.pathname.startsWith(prefix);
    const path = inApi ? url.pathname.slice(prefix.length) : url.pathname.slice(1);
    const party = this.state.partyOf(headers);
    const entry = this.log.add({ method, path, query: Object.fromEntries(url.searchParams), headers, body });
    try {
      await this.faults.apply(method, path);
      if (!inApi) {
        const answer = rootAnswer(method, path, body);
        entry.status = answer.status;
        return answer;
      }
      const wrongPair = !party && (headers['x-user-token'] ?? headers['x-guest-token']) !== undefined;
      if (wrongPair) throw new Refusal(401, { error: 'You need to sign in again.' });
      const { handler, params } = route(method, path, party);
      const organisation = party && organisationOf(party);
      const push = (type: string, payload?: object) =>
        void this.sync.push(SYNC_TYPES[type] ?? type, payload, organisation);
      const base = `http://${headers.host}`;
      const answer = await handler({ state: this.state, params, query: url.searchParams, body, party, base, push });
      entry.status = answer === undefined ? 204 : 200;
      return { status: 200, body: answer };
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      entry.status = error.status;
      return { status: error.status, body: error.body };
    }
  }
}

export const startBackend = (options: BackendOptions = {}) => new Backend(options).start();
