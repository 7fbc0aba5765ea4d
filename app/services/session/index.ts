import { get } from '@ember/object';
import { getOwner } from '@ember/owner';
import type Owner from '@ember/owner';
import type Transition from '@ember/routing/transition';
import { service } from '@ember/service';
import type BaseAuthenticator from 'ember-simple-auth/authenticators/base';
import Configuration from 'ember-simple-auth/configuration';
import BaseSessionService from 'ember-simple-auth/services/session';
import { withoutPerson } from '../../lib/device-storage/stored-values.ts';
import type ApplicationStore from '../../session-stores/application.ts';
import type StorageService from '../storage/index.ts';
import { SESSION, type Authenticated, type SessionData } from './data.ts';

/** Asks the backend for a sign-in with `ask`, and passes its reply to `authenticate`. */
interface Authenticator extends BaseAuthenticator {
  ask: (...data: unknown[]) => Promise<Authenticated>;
}

/** Knows who is signed in, and stores the data of that session. */
export default class SessionService extends BaseSessionService<SessionData, ApplicationStore> {
  @service declare storage: StorageService;

  /** The application route sets these functions. They run after a sign-in and after a sign-out. */
  onAuthenticated?: () => void;
  onInvalidated?: () => Promise<void>;
  /** Deletes the user's data when the page was closed in the middle of a sign-out. */
  onLeft?: () => Promise<void>;

  /** Resolves when the clean-up after a sign-out has ended. */
  cleanUp = Promise.resolve();

  #restoring?: Promise<void>;
  /** Resolves with null when the user leaves the form of a sign-in, or begins another sign-in. */
  #givenUp = Promise.withResolvers<null>();

  /**
   * Signs somebody in. If a link asks for this, somebody may be signed in already. Their session ends only when the
   * backend has accepted the new one. If they are the same user, it goes on, with what it knows, such as the codes of
   * rooms. Resolves with false if the user has given the sign-in up. A late answer then does nothing.
   */
  async signIn(name: 'authenticator:devise' | 'authenticator:guest', ...data: unknown[]) {
    this.giveUpSignIn();
    const authenticator = getOwner(this)?.lookup(name) as Authenticator;
    const reply = await Promise.race([authenticator.ask(...data), this.#givenUp.promise]);
    if (!reply) return false;
    if (this.store.isUnread) {
      // The next start must not join the new user's session with the last one's settings.
      this.store.replaceUnread();
      void this.storage.replaceUnread();
    }
    const isSameUser = reply.user && reply.user.id === this.read('authenticated')?.user?.id;
    if (this.isAuthenticated && !isSameUser) {
      await this.invalidate();
      await this.cleanUp;
    }
    await this.authenticate(name, reply);
    return true;
  }

  giveUpSignIn() {
    this.#givenUp.resolve(null);
    this.#givenUp = Promise.withResolvers();
  }

  override handleAuthentication(route: string) {
    this.onAuthenticated?.();
    super.handleAuthentication(route);
  }

  /**
   * Sends people who haven't signed in to `route`. After the next sign-in, the library repeats the move that it gets
   * here. So it gets only the one with which the page was opened: after a sign-out, "Back" would lead the next user into
   * the last one's room.
   */
  override requireAuthentication(transition: Transition, route: string) {
    const isStart = !transition.from;
    // The library accepts null, but its type declarations don't say so.
    return super.requireAuthentication((isStart ? transition : null)!, route) as boolean;
  }

  /** The library calls this after a sign-out. Its own method would reload the page. */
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

  /** Replaces one value in the session's data, and stores the data again. */
  write<Key extends keyof SessionData>(key: Key, value: SessionData[Key] | undefined) {
    const write = () => void super.set(`data.${key}`, value);
    // While the stored session is being restored, wait with this write: the restore replaces the whole record in
    // memory, and the new value would be lost.
    if (this.#restoring) void this.#restoring.then(write);
    else write();
  }

  /** Replaces the data of the signed-in user by newer data. */
  replaceAuthenticated(authenticated: Authenticated) {
    const { authenticator: name = '' } = this.data.authenticated;
    const authenticator = getOwner(this)?.lookup(name as `authenticator:${string}`) as BaseAuthenticator | undefined;
    authenticator?.trigger('sessionDataUpdated', authenticated);
  }

  /** Deletes the data that belong to the user who has signed out. */
  forgetPerson() {
    this.store.forgetUnread();
    const kept = withoutPerson(this.data, SESSION);
    for (const key of Object.keys(SESSION) as (keyof SessionData)[])
      if (key !== 'authenticated' && this.data[key] !== kept[key]) this.write(key, kept[key] as never);
  }

  /** Deletes all data of the session, even the organisation. Call this only when nobody is signed in. */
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
    // `restore` of the library rejects when nobody is signed in.
    return this.#restore(this.session.restore().catch(() => {}));
  }

  async #restore(restoring: Promise<void>) {
    this.#restoring = restoring;
    await restoring;
    this.#restoring = undefined;
    if (this.store.wasLeft) await this.onLeft?.();
  }
}
