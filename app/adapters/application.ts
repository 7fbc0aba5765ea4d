import { service } from '@ember/service';
import { ServerError, TimeoutError } from '@warp-drive/legacy/adapter/error';
import { RESTAdapter } from '@warp-drive/legacy/adapter/rest';
import { pluralize, underscore } from '@warp-drive/utilities/string';
import config from '../config/index.ts';
import { askTwice } from '../lib/util/askTwice.ts';
import { errorsHashToArray } from '../lib/util/errorsHashToArray.ts';
import { PRIVATE } from '../services/cloud/request.ts';
import type CurrentUserService from '../services/current-user/index.ts';
import type PlatformService from '../services/platform/index.ts';
import type SessionService from '../services/session/index.ts';

const UNCONFIRMED = 'You have to confirm your email address before continuing.';
const TIMEOUT_MS = 15_000;
/** A request may take one more millisecond for this many characters that it sends. */
const SLOW_LINE = 25;
/** The limit for the request of a single room is shorter, because the user waits to enter this room. */
const ONE_ROOM_TIMEOUT_MS = 5000;

/** Tells whether this error is a network error, or an answer with a status of 500 or higher. */
const wasLost = (error: unknown) => error instanceof TypeError || error instanceof ServerError;

interface Payload {
  error?: string;
  errors?: Record<string, string | string[]>;
}

/** Sends the requests of the record store to the backend. */
export default class ApplicationAdapter extends RESTAdapter {
  @service declare currentUser: CurrentUserService;
  @service declare platform: PlatformService;
  @service declare session: SessionService;

  // @ts-expect-error the adapter declares a field, but reads it anew for every request
  get host() {
    return this.platform.backend;
  }

  namespace = config.apiNamespace;

  /**
   * The errors of those requests that the backend has refused because the user's email address isn't confirmed. When
   * `ask` finds its error here, it signs the user out.
   */
  #unconfirmed = new WeakSet();

  // @ts-expect-error the same
  get headers(): Record<string, string> {
    return this.currentUser.authHeaders;
  }

  pathForType(type: string) {
    return pluralize(underscore(type));
  }

  shouldBackgroundReloadRecord() {
    return false;
  }

  shouldBackgroundReloadAll() {
    return false;
  }

  ajaxOptions(...[url, method, options]: Parameters<RESTAdapter['ajaxOptions']>) {
    const timeout = url.startsWith(`${this.host}/${this.namespace}/rooms/`) ? ONE_ROOM_TIMEOUT_MS : TIMEOUT_MS;
    const request = super.ajaxOptions(url, method, options);
    const size = 'body' in request && typeof request.body === 'string' ? request.body.length : 0;
    return { ...request, ...PRIVATE, signal: AbortSignal.timeout(timeout + Math.round(size / SLOW_LINE)) };
  }

  ajax(...request: Parameters<RESTAdapter['ajax']>): ReturnType<RESTAdapter['ajax']> {
    const ask = () => this.ask(...request);
    return request[1] === 'GET' ? askTwice(ask, wasLost) : ask();
  }

  private async ask(...request: Parameters<RESTAdapter['ajax']>) {
    const isSameParty = this.currentUser.watchParty();
    try {
      const payload = await super.ajax(...request);
      // Drop the answer if the signed-in user has changed: the new user would see the last user's favourites.
      if (!isSameParty()) throw new Error('somebody else is signed in now');
      return payload;
    } catch (error) {
      if (error instanceof DOMException && error.name === 'TimeoutError') throw new TimeoutError();
      if (this.#unconfirmed.has(error as object) && this.currentUser.partyKey && isSameParty()) {
        this.session.write('needsConfirmation', true);
        void this.session.invalidate();
      }
      throw error;
    }
  }

  handleResponse(...[status, headers, payload, request]: Parameters<RESTAdapter['handleResponse']>) {
    const { error, errors } = (payload ?? {}) as Payload;
    const readable = status === 422 && errors ? { errors: errorsHashToArray(errors) } : payload;
    const result = super.handleResponse(status, headers, readable, request);
    if (status === 401 && error === UNCONFIRMED) this.#unconfirmed.add(result as object);
    return result;
  }
}
