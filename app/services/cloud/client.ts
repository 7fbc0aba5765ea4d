import { service } from '@ember/service';
import config from '../../config/index.ts';
import DuruService from '../../lib/bases/duru-service.ts';
import { askTwice } from '../../lib/util/askTwice.ts';
import { fetchWithTimeout } from '../../lib/util/fetchWithTimeout.ts';
import { readBody } from '../../lib/util/readBody.ts';
import type CurrentUserService from '../current-user/index.ts';
import type IntlService from '../intl/index.ts';
import type NetworkService from '../network/index.ts';
import type NotificationsService from '../notifications/index.ts';
import type PlatformService from '../platform/index.ts';
import type SessionService from '../session/index.ts';
import type SocketService from '../socket/index.ts';
import type StorageService from '../storage/index.ts';
import { isRequestFailure, UnreadableReply, type RequestFailure } from './failure.ts';
import { encode, PRIVATE, type ApiRequest } from './request.ts';

const TIMEOUT_MS = 15_000;

type Headers = Record<string, string>;

interface Call extends ApiRequest {
  namespace: string;
  headers?: Headers;
}

/**
 * Whether a failed GET request is sent once more: when no answer came, or when the backend had an error. After a
 * timeout it isn't sent again, because the user has waited long enough.
 */
const wasLost = (failure: unknown) =>
  isRequestFailure(failure) && failure.error !== 'timeout' && (failure.status ?? 500) >= 500;

/** Reads an answer's text. Fails when the answer stops in the middle: the browser would wait for the rest for ever. */
const textOf = async (response: Response) => (await readBody(response, TIMEOUT_MS)).text();

/** Sends requests to the backend. */
export default class CloudClient extends DuruService {
  @service declare currentUser: CurrentUserService;
  @service declare intl: IntlService;
  @service declare network: NetworkService;
  @service declare notifications: NotificationsService;
  @service declare platform: PlatformService;
  @service declare session: SessionService;
  @service declare socket: SocketService;
  @service declare storage: StorageService;

  /** The beginning of some paths of the backend: `guests` if a guest is signed in, otherwise `users`. */
  get userController() {
    return this.currentUser.isGuest ? 'guests' : 'users';
  }

  /** Sends a request to the API, with the credentials of the signed-in user or guest if there is one. */
  async doApiRequest<Reply>(request: ApiRequest<Reply>): Promise<Reply> {
    const { authHeaders: headers } = this.currentUser;
    const isSameParty = this.currentUser.watchParty();
    const answer = this.doRequest({ timeout: TIMEOUT_MS, ...request, namespace: config.apiNamespace, headers });
    if (request.personal) {
      await Promise.allSettled([answer]);
      if (!isSameParty()) await new Promise(() => {});
    }
    const reply = await answer;
    if (!request.reply) return reply as Reply;
    const result = request.reply(reply);
    if (result.success) return result.value;
    // The full text of the error quotes the reply, which may hold secrets. With `redact`, name only the wrong field.
    const place = ['data', ...result.error.path].join('.');
    throw new UnreadableReply(request.redact ? `${place} is invalid.` : result.error.display());
  }

  /** Resolves with the reply's JSON, if it has any. Rejects with a `RequestFailure`. */
  doRequest(call: Call): Promise<unknown> {
    const ask = () => this.ask(call);
    return call.method === 'GET' ? askTwice(ask, wasLost) : ask();
  }

  private async ask(call: Call): Promise<unknown> {
    const { method, namespace, path, redact, log = true } = call;
    const place = `${method} ${namespace}/${path}`;
    const told = (data: unknown) => (redact ? 'REDACTED' : data);
    const { body, query, headers } = encode(method, call.kind, call.data);
    if (log) this.logger.info(`sending ${place}`, { data: told(call.data), mime: call.kind });

    // The backend's address is one of the stored settings, so wait until they are loaded.
    await this.storage.restore();
    const url = new URL(`${this.platform.backend}/${namespace}/${path}`);
    if (query) url.search = query;

    const response = await this.send(
      url,
      { ...PRIVATE, method, body, headers: { ...call.headers, ...headers } },
      call,
      place,
    );
    // eslint-disable-next-line @typescript-eslint/only-throw-error -- callers read it as a record
    if (!response.ok) throw await this.refused(response, call, place);

    const reply: unknown = await textOf(response)
      .then(JSON.parse)
      .catch(() => undefined);
    if (log) this.logger.info(`done ${place}`, told(reply));
    return reply;
  }

  /**
   * Tells whether any server answers at the backend's address. A proxy's error page often allows no other site to read
   * it. The browser then hides the answer, and the client's requests fail as if there were no network.
   */
  isReachable() {
    return fetch(this.platform.backend, { ...PRIVATE, method: 'HEAD', mode: 'no-cors' }).then(
      () => true,
      () => false,
    );
  }

  /** Shows the notice for a request that has timed out. The notice stays when the user moves to another screen. */
  timeoutErrorAlert() {
    const text = this.intl.t('service_cloud.offline_error_notification');
    this.notifications.showWarning(text, [], { persistAfterTransition: true });
  }

  private async send(url: URL, init: RequestInit, { timeout }: Call, place: string) {
    try {
      return await fetchWithTimeout(url.href, init, timeout);
    } catch (error) {
      this.logger.warn(`fail ${place}: could not make request, likely CORS violation or device is offline`);
      const timedOut = error instanceof DOMException && error.name === 'AbortError';
      const failure: RequestFailure = { body: '', error: timedOut ? 'timeout' : 'CORS violation' };
      // eslint-disable-next-line @typescript-eslint/only-throw-error -- callers read it as a record
      throw failure;
    }
  }

  private async refused(response: Response, call: Call, place: string): Promise<RequestFailure> {
    const { status } = response;
    const responseText = await textOf(response).catch(() => 'unknown, body already used');
    const failure: RequestFailure = { body: responseText, error: 'response not ok', status };
    this.logger.warn(`fail ${place}`, {
      error: failure.error,
      responseText: call.redact ? 'REDACTED' : responseText,
      status,
    });
    if (status === 401) this.handleUnauthorized(call);
    return failure;
  }

  private handleUnauthorized({ path: endpoint, headers, ownCredentials }: Call) {
    const { enableLogoutOnUnauthorized, authHeaders } = this.currentUser;
    const { isAuthenticated } = this.session;
    this.logger.warn('authentication failure detected in cloud service', {
      enableLogoutOnUnauthorized,
      endpoint,
      isAuthenticated,
      status: 401,
    });
    // Only a refusal of the current user's own credentials ends the session.
    const concernsParty = !ownCredentials && headers && JSON.stringify(headers) === JSON.stringify(authHeaders);
    if (!isAuthenticated || !enableLogoutOnUnauthorized || !concernsParty) return;
    void this.session.invalidate();
    this.notifications.showWarning('You have been logged out', [], { persistAfterTransition: true });
  }
}
