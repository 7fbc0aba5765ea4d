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

/** The page's boot script reads it too, before the client exists. */
export const CLIENT_VERSION_STORAGE_KEY = 'duru:client_version';

const ROOM_LIST = 'home.rooms.index';
/** Between two looks at whether the page may be replaced, in ms. */
const PAUSE = 2000;
/** After so long without a press, nobody is about to do something. In ms. */
const CALM = 4000;
/** While the server doesn't answer or is being given a new build, the pauses grow to this. */
const LONGEST_PAUSE = 60_000;

/** A version is the name of a folder. Nothing else that may be stored there must lead the page anywhere. */
export const isUsablePin = (version: string) => /^[\w.+-]+$/.test(version) && /[a-z\d]/i.test(version);

/** Where this address leads with the version; null when it is there already. */
export function versionAddress(version: string | null, { hash, pathname, search }: Location | URL) {
  if (!version || !isUsablePin(version) || version === config.appVersion) return null;
  const folder = `/${version}/`;
  return pathname.startsWith(folder) ? null : folder + search + hash;
}

/**
 * Decides when this page gives way to another: to the version that the backend has chosen for a user, or to a newer build
 * when files of this one are gone. It never does while something runs. Only web pages can change their version.
 */
export default class VersionRedirectService extends DuruService {
  @service declare busy: BusyService;
  @service declare dialog: DialogService;
  @service declare intl: IntlService;
  @service declare notifications: NotificationsService;
  @service declare platform: PlatformService;
  @service declare router: RouterService;
  @service declare socket: SocketService;

  /** A file of this build is gone, and what has taken its place is yet to be found. */
  #isSearching = false;
  /** The folder of the build that waits. */
  #newerBuild: string | null = null;
  #search?: Promise<void>;
  #isWaiting = false;
  /** The move that is under way. */
  #move: Transition | null = null;
  /** The screen that a missing file has kept shut. */
  #goal: RouteInfo | null = null;
  #lastPress = 0;

  /** Called at the start, when the page's boot script has decided on the chosen version. */
  listen() {
    if (!this.mayChange) return;
    onFileGone(this.replaceBuild);
    const notePress = () => void (this.#lastPress = performance.now());
    for (const type of ['keydown', 'pointerdown']) addEventListener(type, notePress, { capture: true });
    // Whoever reads that a screen didn't open still wants to go there.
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

  /** Null removes the choice; a user without the field leaves it as it is. */
  setDesiredVersionFromUser({ client_pwa_version }: UserData) {
    if (client_pwa_version !== undefined) this.setDesiredVersion(client_pwa_version);
  }

  /** After a sign-in, when nothing can have begun yet. Whoever is quicker than the server's answer stays for now. */
  async redirectIfNeeded() {
    await this.goToChosen(() => this.socket.room === null && !this.busy.with('alert', 'announcement', 'drawing'));
    void this.waitForList();
  }

  /** The backend may say so in the middle of a lesson. */
  applyFromUser(user: UserData) {
    this.setDesiredVersionFromUser(user);
    void this.waitForList();
  }

  /** False when the server gives no answer. */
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

  /** Settles when this page stays, at least for now. */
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
    this.logger.info('a newer build waits', { running });
    const button = { onClick: this.askAndOpenBuild, text: this.intl.t('restart_modal.restart_button') };
    const text = this.intl.t('service_version_redirect.newer_build_notification');
    this.notifications.show('information', text, [button], { duration: null, persistAfterTransition: true });
  }

  private async openBuild(mayGo: () => boolean) {
    const target = await addressIn(this.#newerBuild ?? '/', this.router, this.#goal);
    if (!target || !mayGo()) return;
    this.logger.info('opening the newer build', { target });
    location.replace(target);
    // Nobody needs to hear that a file is missing while the page changes.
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

  // The end of the lesson

  /** The list of rooms shows, nothing runs, and nobody has pressed anything for some seconds. */
  private get isIdle() {
    const isCalm = performance.now() - this.#lastPress > CALM;
    return this.router.currentRouteName === ROOM_LIST && isCalm && !this.busy.with();
  }

  /** Lets the page give way as soon as that is so. */
  private async waitForList() {
    if (this.#isWaiting || !this.mayChange) return;
    this.#isWaiting = true;
    let pause = PAUSE;
    while (this.#isSearching || this.#newerBuild || versionAddress(this.desiredVersion, location)) {
      await sleep(pause);
      if (this.isDestroying) return;
      const isAnswered = await this.follow();
      pause = isAnswered ? PAUSE : Math.min(2 * pause, LONGEST_PAUSE);
    }
    this.#isWaiting = false;
  }

  /** False when the server can't say yet where to. */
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
