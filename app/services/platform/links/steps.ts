import type Transition from '@ember/routing/transition';
import { task, timeout } from 'ember-concurrency';
import type { TextKey } from '../../../lib/texts.ts';
import { LONG_ABSENCE_MS } from '../../socket/link.ts';
import type PlatformService from '../index.ts';

const LOOK_EVERY_MS = 100;
/** While the client follows a link, it pauses this long between two steps, so that the screen can change. */
export const SETTLE_MS = 500;

const SIGN_IN_TIMEOUT_MS = 300_000;
const SESSION_TIMEOUT_MS = 1000;
const ROOM_TIMEOUT_MS = 30_000;

const ROOMS = 'home.rooms';
export const LIST = `${ROOMS}.index`;
export const ROOM = `${ROOMS}.room`;
export const ROOM_INDEX = `${ROOM}.index`;

/** Describes what a link asks the client to do in a room, for example to play a video. */
export interface Wish {
  /** The name by which the log mentions what the link asks for, such as "play video". */
  name: string;
  icon: string;
  /** The screens from which the client can begin the task. From others, it first returns to the room's main screen. */
  routes: string[];
  reconnecting: TextKey;
  noRoom: TextKey;
}

type Control = HTMLButtonElement | HTMLInputElement | HTMLTextAreaElement;

/**
 * Finds the first element whose attribute `data-duru-link` is this tag. Returns null if it is missing, disabled or of
 * another kind.
 */
export function findControl<Kind extends Control>(tag: string, kind: new () => Kind) {
  const element = document.querySelector(`[data-duru-link="${tag}"]`);
  return element instanceof kind && !element.disabled ? element : null;
}

/**
 * Steps that several kinds of links need. Those that wait are tasks, so that they end when the task of a link is
 * cancelled.
 */
export default class Steps {
  constructor(readonly platform: PlatformService) {}

  get route() {
    return this.platform.router.currentRouteName;
  }

  until = task(async (isReached: () => boolean, limit = Infinity) => {
    const begin = performance.now();
    while (!isReached()) {
      if (performance.now() - begin >= limit) throw new Error('timed out');
      await timeout(LOOK_EVERY_MS);
    }
  });

  /**
   * Opens a screen, however long the user thinks about a question before they leave the open one. If the user stays or
   * goes elsewhere, the link ends here.
   */
  open = task(async (route: string) => {
    const { router } = this.platform;
    const { data } = router.transitionTo(route);
    let look = (_move: Transition) => {};
    try {
      await new Promise<void>((resolve) => {
        // After the answer, the same transition begins anew, with the same data.
        look = (move) => void (move.data === data && resolve());
        router.on('routeDidChange', look);
      });
    } finally {
      router.off('routeDidChange', look);
    }
  });

  /**
   * Waits until a user is signed in, or if `wanted` is false, until nobody is. Gives up after a moment, without
   * failing.
   */
  waitForAuthenticatedSession = task(async (wanted: boolean) => {
    const { session } = this.platform;
    try {
      await this.until.perform(() => session.isAuthenticated === wanted, SESSION_TIMEOUT_MS);
    } catch {
      // The user hasn't signed in or out in time. The caller checks whether a user is signed in.
    }
  });

  waitForSignIn = task(async (text: TextKey, icon?: string) => {
    const { intl, notifications, session } = this.platform;
    await this.waitForAuthenticatedSession.perform(true);
    if (session.isAuthenticated) return;
    notifications.show(icon ?? 'information', intl.t(text));
    await this.untilSignedIn.perform();
  });

  /** Waits until the client shows the list of rooms or a room. Only a signed-in user can get there. */
  untilSignedIn = task(async () => {
    await this.until.perform(() => Boolean(this.route?.startsWith(ROOMS)), SIGN_IN_TIMEOUT_MS);
  });

  /**
   * Signs somebody in with what a link contains, and opens their list of rooms. Any web page can open such a link, so
   * whoever is signed in stays so until the backend has accepted it.
   */
  signIn = task(async (authenticator: 'authenticator:devise' | 'authenticator:guest', ...data: unknown[]) => {
    const { router, session } = this.platform;
    await this.waitForAuthenticatedSession.perform(true);
    if (await session.signIn(authenticator, ...data)) router.transitionTo(ROOMS);
  });

  /**
   * Waits until the client shows a room to which it is connected. If that takes long, for example because the user first
   * answers a question, the link ends here: the next class may be in the room by now, and must not see what the user
   * wanted to show before.
   */
  waitForRoom = task(async ({ icon, name, noRoom, reconnecting, routes }: Wish) => {
    const { intl, logger, notifications, socket } = this.platform;
    // Unlike `performance.now`, this clock also runs while the computer sleeps.
    const begin = Date.now();
    if (socket.room && socket.isConnected) {
      if (!routes.includes(this.route ?? '')) await this.open.perform(ROOM_INDEX);
    } else if (socket.room) {
      this.platform.show();
      logger.info(`${name}: waiting to reconnect to room`);
      notifications.show(icon, intl.t(reconnecting));
    } else {
      this.platform.show();
      logger.info(`${name}: waiting to join room`);
      notifications.show('room', intl.t(noRoom));
      await this.until.perform(() => socket.room !== null, ROOM_TIMEOUT_MS);
    }
    await this.waitForConnection.perform();
    if (Date.now() - begin > LONG_ABSENCE_MS) throw new Error('the link has waited for too long');
  });

  waitForConnection = task(async () => {
    const { socket } = this.platform;
    await this.until.perform(() => socket.status === 'connected' || !socket.room);
    if (!socket.room) throw new Error('left room');
  });

  /** Asks the user whether to leave the organisation. Fails when the user stays. */
  leaveOrganisation = task(async (mode: 'join-room' | 'select-org', name: string) => {
    this.platform.router.transitionTo('switch', mode, name);
    await this.until.perform(() => this.route === 'switch');
    await this.until.perform(() => this.route !== 'switch');
    if (this.route !== 'index') throw new Error('said no to switch');
    await this.platform.session.cleanUp;
  });

  /** Presses a button for the user. Returns false when the button is missing or disabled. */
  press(tag: string, warning: TextKey) {
    const button = findControl(tag, HTMLButtonElement);
    if (button) button.click();
    else this.refuse(warning);
    return button !== null;
  }

  type(tag: string, text: string, kind: typeof HTMLInputElement | typeof HTMLTextAreaElement, warning: TextKey) {
    const field = findControl<HTMLInputElement | HTMLTextAreaElement>(tag, kind);
    if (!field) {
      this.refuse(warning);
      return false;
    }
    field.value = text;
    field.dispatchEvent(new Event('input', { bubbles: true }));
    return true;
  }

  refuse(warning: TextKey) {
    this.platform.show();
    this.warn(warning);
  }

  /** Shows a warning, which stays when the client changes to another screen. */
  warn(warning: TextKey) {
    const { intl, notifications } = this.platform;
    notifications.showWarning(intl.t(warning), [], { persistAfterTransition: true });
  }
}
