import type RouteInfo from '@ember/routing/route-info';
import type RouterService from '@ember/routing/router-service';
import type Transition from '@ember/routing/transition';
import { service } from '@ember/service';
import config from '../../config/index.ts';
import DuruService from '../../lib/bases/duru-service.ts';
import { onFileGone } from '../../lib/util/bringPart.ts';
import { sleep } from '../../lib/util/sleep.ts';
import type BusyService from '../busy/index.ts';
import type DialogService from '../dialog/index.ts';
import type IntlService from '../intl/index.ts';
import type NotificationsService from '../notifications/index.ts';
import type PlatformService from '../platform/index.ts';
import type { UserData } from '../session/data.ts';
import type SocketService from '../socket/index.ts';
import { addressIn, findNewerBuild, isThere } from './pages.ts';

/**
 * The key under which the browser stores the version that the backend has chosen for the user. The page's boot script
 * reads it, too, before the client is loaded.
 */
export const CLIENT_VERSION_STORAGE_KEY = 'duru:client_version';

const ROOM_LIST = 'home.rooms.index';
/** The shortest pause in ms between two checks whether another version may replace this page. */
const PAUSE_MS = 2000;
/** A user who has pressed nothing for this time counts as idle. */
const CALM_MS = 4000;
/**
 * While the server doesn't answer, or while a new build is being copied to it, the pauses between the checks grow up to
 * this length.
 */
const LONGEST_PAUSE_MS = 60_000;

/**
 * The browser stores which version of the client the backend has chosen, and the client puts this text into the page's
 * address. Accepts only what can be the name of a folder, so that the text can't lead to another site.
 */
const isUsablePin = (version: string) => /^[\w.+-]+$/.test(version) && /[a-z\d]/i.test(version);

/** Returns the address that opens this version. Returns null if the version is missing or unusable, or open already. */
export function versionAddress(version: string | null, { hash, pathname, search }: Location | URL) {
  if (!version || !isUsablePin(version) || version === config.appVersion) return null;
  const folder = `/${version}/`;
  return pathname.startsWith(folder) ? null : folder + search + hash;
}

/**
 * Replaces this page when the backend has chosen another version for the user, or when files of this build are gone and
 * the server has a newer one. While something runs, such as a share, the page stays, unless the user asks for the
 * restart. Only web pages can change their version.
 */
export default class VersionRedirectService extends DuruService {
  @service declare busy: BusyService;
  @service declare dialog: DialogService;
  @service declare intl: IntlService;
  @service declare notifications: NotificationsService;
  @service declare platform: PlatformService;
  @service declare router: RouterService;
  @service declare socket: SocketService;

  /** True while a file of this build is gone and the newer build isn't found yet. */
  #isSearching = false;
  /** The folder of the newer build. Is null until one is found. */
  #newerBuild: string | null = null;
  #search?: Promise<void>;
  #isWaiting = false;
  /** The router's transition that is under way. */
  #move: Transition | null = null;
  /** The screen that couldn't open, because one of its files is gone. The newer build will open it. */
  #goal: RouteInfo | null = null;
  #lastPress = 0;

  /** Begins to watch for reasons to open another version of the client. Is called once, while the client starts. */
  listen() {
    if (!this.mayChange) return;
    onFileGone(this.replaceBuild);
    const notePress = () => void (this.#lastPress = performance.now());
    for (const type of ['keydown', 'pointerdown']) addEventListener(type, notePress, { capture: true });
    // Ignore the transition to the error screen: the user still wants the screen that couldn't open, and the newer
    // build will open it.
    const isError = ({ to }: Transition) => to?.name.endsWith('error');
    this.router.on('routeWillChange', (move: Transition) => {
      if (!isError(move)) this.#move = move;
    });
    this.router.on('routeDidChange', (move: Transition) => {
      this.#move = null;
      if (!move.isAborted && !isError(move)) this.#goal = null;
    });
    void this.waitForList();
  }

  private get mayChange() {
    return config.environment !== 'test' && this.platform.wrapper === 'browser';
  }

  // The chosen version

  get desiredVersion() {
    try {
      return localStorage.getItem(CLIENT_VERSION_STORAGE_KEY)?.trim() || null;
    } catch (error) {
      this.logger.warn('failed to read desired client version', { error });
      return null;
    }
  }

  setDesiredVersion(version: string | null | undefined) {
    const wanted = version?.trim();
    try {
      if (wanted) localStorage.setItem(CLIENT_VERSION_STORAGE_KEY, wanted);
      else localStorage.removeItem(CLIENT_VERSION_STORAGE_KEY);
    } catch (error) {
      this.logger.warn('failed to persist desired client version', { error, version });
    }
  }

  /**
   * Stores the version that the backend has chosen for the user. A null removes the choice, and a missing field changes
   * nothing.
   */
  setDesiredVersionFromUser({ client_pwa_version }: UserData) {
    if (client_pwa_version !== undefined) this.setDesiredVersion(client_pwa_version);
  }

  /**
   * Right after a sign-in, opens the version of the client that the backend has chosen for this user. If the user has
   * already entered a room, the version changes only later, in the list of rooms.
   */
  async redirectIfNeeded() {
    await this.goToChosen(() => this.socket.room === null && !this.busy.with('alert', 'announcement', 'drawing'));
    void this.waitForList();
  }

  /** Stores a choice that may come in the middle of a lesson. The page changes only when nothing runs. */
  applyFromUser(user: UserData) {
    this.setDesiredVersionFromUser(user);
    void this.waitForList();
  }

  /**
   * Opens the chosen version if the server has it and `mayGo` allows it. Forgets the choice if the server doesn't have
   * it. Returns false when the server gives no clear answer.
   */
  private async goToChosen(mayGo: () => boolean) {
    const pin = this.desiredVersion;
    const target = versionAddress(pin, location);
    if (!pin || !target || !this.mayChange) return true;
    const found = await isThere(pin);
    if (found === undefined) return false;
    if (found && mayGo()) {
      this.logger.info('redirecting to pinned client version', { pin, target });
      location.replace(target);
    } else if (!found && pin === this.desiredVersion) {
      this.logger.warn('the pinned client version is not on the server', { pin });
      this.setDesiredVersion(null);
    }
    return true;
  }

  // A newer build

  /**
   * Looks for a newer build, and opens it unless something runs, such as a share. Settles only if this page stays for
   * now.
   */
  private replaceBuild = async () => {
    this.#isSearching = this.#newerBuild === null;
    this.#goal ??= this.#move?.to ?? null;
    this.#search ??= this.findBuild().finally(() => (this.#search = undefined));
    await this.#search;
    void this.waitForList();
  };

  private async findBuild() {
    if (this.#isSearching) {
      const folder = await findNewerBuild();
      this.#isSearching = folder === undefined;
      this.#newerBuild = folder ?? null;
    }
    if (!this.#newerBuild) return;
    const { running } = this.busy;
    if (running.length === 0) return this.openBuild(() => !this.busy.with());
    this.logger.info('a newer build waits until nothing runs', { running });
    const button = { onClick: this.askAndOpenBuild, text: this.intl.t('restart_modal.restart_button') };
    const text = this.intl.t('service_version_redirect.newer_build_notification');
    this.notifications.show('information', text, [button], { duration: null, persistAfterTransition: true });
  }

  private async openBuild(mayGo: () => boolean) {
    const target = await addressIn(this.#newerBuild ?? '/', this.router, this.#goal);
    if (!target || !mayGo()) return;
    this.logger.info('opening the newer build', { target });
    location.replace(target);
    // Never settle, because the browser is now replacing this page. Otherwise the caller would go on, and report the
    // missing file to the user.
    await new Promise(() => {});
  }

  private askAndOpenBuild = () => {
    const open = () => this.openBuild(() => true);
    if (!this.busy.with()) return open();
    return this.dialog.confirm(open, async () => {}, {
      body: this.intl.t('service_version_redirect.restart_question'),
      confirmLabel: this.intl.t('restart_modal.restart_button'),
    });
  };

  // Waiting until idle

  /**
   * Tells whether the page may be replaced: the list of rooms shows, no share, poll or other activity runs, and nobody
   * has pressed anything for some seconds.
   */
  private get isIdle() {
    const isCalm = performance.now() - this.#lastPress > CALM_MS;
    return this.router.currentRouteName === ROOM_LIST && isCalm && !this.busy.with();
  }

  /** Waits until `isIdle` is true, and then opens the newer build or the chosen version in place of this page. */
  private async waitForList() {
    if (this.#isWaiting || !this.mayChange) return;
    this.#isWaiting = true;
    let pause = PAUSE_MS;
    while (this.#isSearching || this.#newerBuild || versionAddress(this.desiredVersion, location)) {
      await sleep(pause);
      if (this.isDestroying) return;
      const isAnswered = await this.follow();
      pause = isAnswered ? PAUSE_MS : Math.min(2 * pause, LONGEST_PAUSE_MS);
    }
    this.#isWaiting = false;
  }

  /** Checks once whether another version can open, and opens it. Returns false if the server gave no clear answer. */
  private async follow() {
    if (this.#isSearching) {
      await this.replaceBuild();
      return !this.#isSearching;
    }
    if (!this.isIdle) return true;
    if (this.#newerBuild) await this.openBuild(() => this.isIdle);
    return this.goToChosen(() => this.isIdle);
  }
}
