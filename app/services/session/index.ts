import { get } from '@ember/object';
import { getOwner } from '@ember/owner';
import type Owner from '@ember/owner';
import type BaseAuthenticator from 'ember-simple-auth/authenticators/base';
import Configuration from 'ember-simple-auth/configuration';
import BaseSessionService from 'ember-simple-auth/services/session';
import { withoutPerson } from '../../lib/device-storage/stored-values.ts';
import type ApplicationStore from '../../session-stores/application.ts';
import { SESSION, type Authenticated, type SessionData } from './data.ts';

/** Who is signed in, and what else the client remembers with it. */
export default class SessionService extends BaseSessionService<SessionData, ApplicationStore> {
  /** What the application does when somebody has signed in or out. */
  onAuthenticated?: () => void;
  onInvalidated?: () => Promise<void>;
  /** Deletes what a session has left that ended with its page. */
  onLeft?: () => Promise<void>;

  /** The clean-up after a sign-out, for those who must wait for its end. */
  cleanUp = Promise.resolve();

  #restoring?: Promise<void>;
  /** The sign-in that is under way. It resolves when the user gives it up. */
  #signIn?: PromiseWithResolvers<boolean>;

  /**
   * For the request that an authenticator makes for a sign-in. When the user has left the form or begun another sign-in,
   * the promise never settles: the library would let even a late refusal sign out whoever is signed in by then.
   */
  async whileWanted<Answer>(request: Promise<Answer>): Promise<Answer> {
    this.giveUpSignIn();
    const signIn = (this.#signIn = Promise.withResolvers());
    await Promise.allSettled([request]);
    if (signIn !== this.#signIn) await new Promise(() => {});
    this.#signIn = undefined;
    return request;
  }

  giveUpSignIn() {
    this.#signIn?.resolve(false);
    this.#signIn = undefined;
  }

  /** For sign-ins that no form has begun. False when the user has given this one up: `authenticate` would never settle. */
  signInDirectly(authenticator: string, data: object): Promise<boolean> {
    // Begins the request at once, so that there is a sign-in to give up.
    const signedIn = this.authenticate(authenticator, data).then(() => true);
    return Promise.race([signedIn, this.#signIn!.promise]);
  }

  override handleAuthentication(route: string) {
    this.onAuthenticated?.();
    super.handleAuthentication(route);
  }

  /** Without this, the library reloads the page. */
  override handleInvalidation() {
    this.cleanUp = this.onInvalidated?.() ?? Promise.resolve();
  }

  /** Keeps the library from storing the address that a signed-out user wanted: the next user would be sent there. */
  override get redirectTargetKey() {
    return null;
  }

  override createConfiguration() {
    return Configuration.load({ useResolver: false });
  }

  override createSessionStore(owner: Owner) {
    return owner.lookup('session-store:application') as ApplicationStore;
  }

  override createAuthenticators(owner: Owner) {
    return ['devise', 'guest']
      .map((name) => owner.lookup(`authenticator:${name}`) as BaseAuthenticator | undefined)
      .filter((authenticator) => authenticator !== undefined);
  }

  /** Reads one entry. A template that uses it is drawn again when the entry changes. */
  read<Key extends keyof SessionData>(key: Key): SessionData[Key] | undefined {
    return get(this.data, key);
  }

  /** Replaces one entry and stores the whole record. */
  write<Key extends keyof SessionData>(key: Key, value: SessionData[Key] | undefined) {
    const write = () => void super.set(`data.${key}`, value);
    // The restore replaces the record in memory, and a write made before that would be lost.
    if (this.#restoring) void this.#restoring.then(write);
    else write();
  }

  /** Takes newer data of the same user. */
  replaceAuthenticated(authenticated: Authenticated) {
    const { authenticator: name = '' } = this.data.authenticated;
    const authenticator = getOwner(this)?.lookup(name as `authenticator:${string}`) as BaseAuthenticator | undefined;
    authenticator?.trigger('sessionDataUpdated', authenticated);
  }

  /** Forgets what belonged to the person who has signed out. */
  forgetPerson() {
    this.store.forgetUnread();
    const kept = withoutPerson(this.data, SESSION);
    for (const key of Object.keys(SESSION) as (keyof SessionData)[])
      if (key !== 'authenticated' && this.data[key] !== kept[key]) this.write(key, kept[key] as never);
  }

  /** Leaves nothing, on the device or in memory, not even the organisation. For users who are signed out. */
  async forgetEverything() {
    await this.cleanUp;
    for (const key of Object.keys(this.data) as (keyof SessionData)[])
      if (key !== 'authenticated') this.write(key, undefined);
    await this.store.clear();
  }

  override setup() {
    return this.#restore(super.setup());
  }

  /** Reads the stored record again: another tab may have signed somebody in or out. */
  reload() {
    // The library rejects this when nobody is signed in.
    return this.#restore(this.session.restore().catch(() => {}));
  }

  async #restore(restoring: Promise<void>) {
    this.#restoring = restoring;
    await restoring;
    this.#restoring = undefined;
    if (this.store.wasLeft) await this.onLeft?.();
  }
}
