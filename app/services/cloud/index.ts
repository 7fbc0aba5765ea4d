/*
 * Adds to the API client the requests that take more than one plain call: those that wait, repeat,
 * need a second request or leave the API namespace. The simple requests used here, such as
 * `searchOrganisations` and `createLiveBroadcast`, come from the base class, as do the session,
 * the current user and the logger. Calls to other namespaces go straight to `doRequest`, so they
 * carry no sign-in headers and check the reply here with `validate`. Uploads are handed to a
 * module that is loaded on first use.
 */
import config from '../../config/index.ts';
import { sleep } from '../../lib/util/sleep.ts';
import { amountP, defaultP, nullableP, objectP, stringP, validate } from '../../lib/validation/index.ts';
import { repeatAcknowledgement } from './acknowledgement.ts';
import { isNotFound, isRefusedForGood } from './failure.ts';
import ApiClient from './operations/index.ts';
import type { Presign } from './operations/content.ts';
import type { Data } from './request.ts';

/**
 * `attempt` counts from 1 and is raised by `tryCreateLiveBroadcast` when it calls itself. `tries`
 * includes the first attempt. `baseDelay` and `timeout` are in milliseconds, and `timeout` applies
 * to each attempt.
 */
interface BroadcastOptions {
  live_broadcast_group_id: string;
  session_id: string;
  attempt?: number;
  backoffFactor?: number;
  baseDelay?: number;
  nonceFunction?: () => number;
  timeout?: number;
  tries?: number;
}

/**
 * The dynamic import keeps the upload code out of the initial load. Later calls get the same
 * module.
 */
const loadUploads = () => import('./uploads.ts');

/**
 * A wrong duration becomes undefined instead of spoiling the whole reply.
 */
const videoMetadataP = objectP({
  duration: defaultP(undefined, amountP),
  thumbnail: nullableP(stringP),
  title: nullableP(stringP),
});

/** The requests to the backend. Simple ones are rows of the tables in `operations/`, the others are methods here. */
export default class CloudService extends ApiClient {
  /**
   * Tells whether the backend itself has answered that something doesn't exist (404). While the backend is updated, a
   * proxy may answer everything with 404, so this asks for something that is always there.
   */
  async isMissing(error: unknown) {
    if (!isNotFound(error)) return false;
    const subdomain = this.session.read('organisation')?.subdomain ?? '';
    // Any good reply proves that the backend is up, so the first 404 was real. A final refusal
    // such as 422 proves it too. A second 404, a 503 or no answer at all proves nothing and gives
    // false.
    return this.searchOrganisations(subdomain).then(() => true, isRefusedForGood);
  }

  async lookupOrgCode(subdomain: string) {
    const { organisations } = await this.searchOrganisations(subdomain);
    return organisations[0] ?? null;
  }

  /** Reports an event to the backend, such as the start of an applet. Never rejects. */
  async sendEvent(name: string, data?: Data, { redact }: { redact?: boolean } = {}): Promise<unknown> {
    if (!this.session.isAuthenticated) return null;
    // The room and the signed-in party are noted before the first wait, so the event names the
    // room where it happened and isn't sent in the name of somebody who signs in meanwhile.
    const room_id = this.socket.room?.id;
    const isSameParty = this.currentUser.watchParty();
    try {
      await this.currentUser.clientIdPromise;
      const { clientId: client_id } = this.currentUser;
      if (!isSameParty()) throw new Error('somebody else is signed in now');
      if (!client_id) throw new Error('missing client id');
      const event = { client_id, data, name, room_id };
      // The `await` matters: without it, a rejected request would get past the catch block and
      // reach the caller.
      return await this.doApiRequest({ method: 'POST', path: 'events/user', kind: 'json', data: { event }, redact });
    } catch (error) {
      this.logger.warn('failed to send event', { error, name });
      return null;
    }
  }

  acknowledgeEmergency(id: string, time: string) {
    // Each repetition sends the same `time`, so a late success still reports the original moment.
    return repeatAcknowledgement(id, () => this.sendAcknowledgement(id, time), this.logger);
  }

  receivedEmergency(id: string, time: string) {
    // Unlike an acknowledgement, a receipt isn't repeated here: a failure goes to the caller.
    return this.jitter(1, () => this.sendReceipt(id, time));
  }

  /**
   * Sends a request after a random time of up to `maximum` seconds, so that a school's clients don't all ask at once.
   */
  async jitter<Reply>(maximum: number, request: () => Promise<Reply>): Promise<Reply> {
    await sleep(Math.random() * maximum * 1000);
    return request();
  }

  async tryCreateLiveBroadcast(options: BroadcastOptions): Promise<{ live_broadcast: { id: string } }> {
    const { attempt = 1, backoffFactor = 2, baseDelay = 1000, timeout = 15_000, tries = 3 } = options;
    const nonce = (options.nonceFunction ?? (() => 0.2 + Math.random()))();
    this.logger.info('tryCreateLiveBroadcast started', { ...options, nonce });
    try {
      return await this.createLiveBroadcast(options.live_broadcast_group_id, options.session_id, timeout);
    } catch (error) {
      // With the defaults, the nonce lies between 0.2 and 1.2, so the pause is 400 to 2400 ms
      // after the first attempt and 800 to 4800 ms after the second. The third failure is thrown.
      const backoff = nonce * baseDelay * backoffFactor ** attempt;
      const next = attempt >= tries ? 'giving up...' : `retrying in ${Math.trunc(backoff)}ms...`;
      this.logger.warn(`[cloud] got an error attempting to create live broadcast, ${next}`, {
        options,
        nonce,
        backoff,
        error,
      });
      if (attempt >= tries) throw error;
      await sleep(backoff);
      // Passing on `options` keeps the caller's limits, while a new nonce is drawn for each
      // attempt.
      return this.tryCreateLiveBroadcast({ ...options, attempt: attempt + 1 });
    }
  }

  get thumbnailImageBaseUrl() {
    return `${this.platform.backend}/${config.apiNamespace}/video_thumbnails?url=`;
  }

  /** Fetches a video's thumbnail. Doesn't check the HTTP status, so the result may be no picture. */
  async getThumbnailImage(address: string) {
    // Without the encoding, an `&` in the address would end the `url` parameter: `a?x=1&y=2` must
    // go out as `a%3Fx%3D1%26y%3D2`.
    const url = this.thumbnailImageBaseUrl + encodeURIComponent(address);
    const response = await fetch(url, { headers: this.currentUser.authHeaders });
    return { blob: await response.blob(), contentType: response.headers.get('Content-Type') ?? 'image/jpeg' };
  }

  async uploadAnnotationToS3(
    fields: Presign['fields'],
    key_prefix: string,
    url: string,
    picture: string,
    fileName: string,
  ) {
    return (await loadUploads()).uploadAnnotation(this, { fields, key_prefix, url }, picture, fileName);
  }

  async uploadDocumentToS3(file: Blob, key: string, form: Omit<Presign, 'key_prefix'>) {
    return (await loadUploads()).uploadDocument(this, file, key, form);
  }

  async uploadCrashReportToS3(file: Blob, context: Data, fileName: string) {
    // The presigned form must come first, because the upload needs it. If this request fails,
    // nothing is uploaded.
    const presign = await this.getCrashReportPresignedUrl(context, fileName);
    await (await loadUploads()).uploadCrashReport(this, file, presign);
  }

  async uploadLogsToS3(file: Blob, presign: Presign) {
    return (await loadUploads()).uploadLogs(this, file, presign);
  }

  async getMixpanelToken() {
    const call = {
      method: 'GET',
      namespace: 'proxy/mixpanel',
      path: 'client_token',
      kind: 'query',
      redact: true,
    } as const;
    // A reply that is no valid token record gives null, but a failed request still rejects.
    return validate(await this.doRequest(call), defaultP(null, objectP({ client_token: stringP })));
  }

  async getVideoMetadata(url: string) {
    const country = this.session.read('organisation')?.country;
    const reply = await this.doRequest({
      method: 'POST',
      namespace: 'ytdl',
      path: 'process',
      kind: 'json',
      data: { reason: 'metadata', source: 'client', url, version: '4' },
      headers: country ? { 'x-duru-country-code': country } : {},
    });
    return validate(reply, videoMetadataP);
  }
}
