import { firstScreen } from '../../../lib/util/firstScreen.ts';
import type PlatformService from '../index.ts';
import { readStartAddress, signsIn } from './link.ts';

/** A link that signs somebody in waits no longer than this for another tab. */
const SIGN_IN_WAITS_MS = 60_000;

/**
 * In a browser, a link and a sign-in token can reach the client as parameters of the page's address. This signs the
 * user in with the token, and then follows the link.
 */
export async function followStartLink(platform: PlatformService) {
  const { cleaned, link, token } = readStartAddress(location.href);
  if (cleaned === location.href) return;
  // The token signs a user in, so it must stay neither in the address nor in the history.
  history.replaceState(history.state, '', cleaned);
  // Unlike `performance.now`, this clock also runs while the computer sleeps.
  const openedAt = Date.now();
  await firstScreen;
  // The first screen comes only when no other tab shows the client. By then, somebody else may sit here: don't do what
  // another user has asked for. Whoever closes the last user's tab soon wants their own account. Later, they may have
  // left this computer.
  const { currentUser, tabLock } = platform;
  const isSignIn = token !== null || (link !== null && signsIn(link));
  const isLate = isSignIn && Date.now() - openedAt > SIGN_IN_WAITS_MS;
  // Whoever logs the last user out before they close that tab wants their own account, too.
  const isForOther = tabLock.hasOtherParty && !(isSignIn && currentUser.partyKey === null);
  if (tabLock.hasWaited && (isLate || isForOther)) {
    if (isSignIn) platform.warnOfLink();
    return;
  }
  if (token) await platform.handleAutoSignIn(token);
  if (link) await platform.handleLink(link);
}
