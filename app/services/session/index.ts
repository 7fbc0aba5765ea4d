import { get } from '@ember/object';
import { getOwner } from '@ember/owner';
import type Owner from '@ember/owner';
import type BaseAuthenticator from 'ember-simple-auth/authenticators/base';
import Configuration from 'ember-simple-auth/configuration';
import BaseSessionService from 'ember-simple-auth/services/session';
import type ApplicationStore from '../../session-stores/application.ts';
import type { Authenticated, SessionData } from './data.ts';

/** Who is signed in, and what else the client remembers with it. */
export default class SessionService extends BaseSessionService<SessionData, ApplicationStore> {
  /** What the application does when somebody has signed in or out. */
  onAuthenticated?: () => void;
  onInvalidated?: () => Promise<void>;

  /** The clean-up after a sign-out, for those who must wait for its end. */
  cleanUp = Promise.resolve();

  #restoring?: Promise<void>;
  /** The sign-in that is under way. */
  #signIn?: symbol;

  /**
   * What an authenticator asks for a sign-in. Once the user has given that up, or begun another one, its answer never
   * comes: whether it was a yes or a no, the library would put it in the place of whoever is signed in by then.
   */
  async whileWanted<Answer>(request: Promise<Answer>): Promise<Answer> {
    const signIn = (this.#signIn = Symbol());
    await Promise.allSettled([request]);
    if (signIn !== this.#signIn) await new Promise(() => {});
    return request;
  }

  giveUpSignIn() {
    this.#signIn = undefined;
  }

  override handleAuthentication(route: string) {
    this.onAuthenticated?.();
    super.handleAuthentication(route);
  }

  /** The library would load the page anew here. */
  override handleInvalidation() {
    this.cleanUp = this.onInvalidated?.() ?? Promise.resolve();
  }

  /** The library would also keep the address of a stopped move in the tab, where the next user would meet it. */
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

  /** Reads one entry so that whoever shows it follows its changes. */
  read<Key extends keyof SessionData>(key: Key): SessionData[Key] | undefined {
    return get(this.data, key);
  }

  /** Replaces one entry and stores the whole record. */
  write<Key extends keyof SessionData>(key: Key, value: SessionData[Key] | undefined) {
    const write = () => void super.set(`data.${key}`, value);
    // What is written to the record in memory now would go with it when the stored one takes its place.
    if (this.#restoring) void this.#restoring.then(write);
    else write();
  }

  /** Puts fresher data in the place of what the sign-in brought; who is signed in stays the same. */
  replaceAuthenticated(authenticated: Authenticated) {
    const { authenticator: name = '' } = this.data.authenticated;
    const authenticator = getOwner(this)?.lookup(name as `authenticator:${string}`) as BaseAuthenticator | undefined;
    authenticator?.trigger('sessionDataUpdated', authenticated);
  }

  override setup() {
    return this.#restore(super.setup());
  }

  /** Takes over what is stored: another tab may have signed somebody in or out. */
  reload() {
    // It rejects when nobody is signed in, which is no fault.
    return this.#restore(this.session.restore().catch(() => {}));
  }

  async #restore(restoring: Promise<void>) {
    this.#restoring = restoring;
    await restoring;
    this.#restoring = undefined;
  }
}
