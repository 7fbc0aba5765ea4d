import { firstScreen } from '../../../lib/util/firstScreen.ts';
import { inTab } from '../../../lib/util/inTab.ts';
import type PlatformService from '../index.ts';
import { readStartAddress, signsIn } from './link.ts';

/** A link that signs somebody in waits no longer than this for another tab. */
const SIGN_IN_WAITS_MS = 60_000;

/** This entry of the tab's storage says that a link has yet to sign somebody in. The link's code is stored nowhere. */
const AWAITS_SIGN_IN = 'duru_awaits_sign_in';

/**
 * In a browser, a link and a sign-in token can reach the client as parameters of the page's address. This signs the
 * user in with the token, and then follows the link.
 */
export async function followStartLink(platform: PlatformService) {
  const { cleaned, link, token } = readStartAddress(location.href);
  const isSignIn = token !== null || (link !== null && signsIn(link));
  // Only the page itself knew the link's code, and the user has reloaded the page.
  const isLost = !isSignIn && Boolean(inTab((tab) => tab.getItem(AWAITS_SIGN_IN)));
  if (cleaned === location.href && !isLost) return;
  if (isSignIn) inTab((tab) => tab.setItem(AWAITS_SIGN_IN, 'yes'));
  // The token signs a user in, so it must stay neither in the address nor in the history.
  history.replaceState(history.state, '', cleaned);
  // Unlike `performance.now`, this clock also runs while the computer sleeps.
  const openedAt = Date.now();
  await firstScreen;
  // If the client is already open in another tab, follow the link only when that tab is closed. By then, somebody else
  // may sit here: don't do what another user has asked for. Whoever closes the last user's tab soon wants their own
  // account. Later, they may have left this computer.
  const { currentUser, tabLock } = platform;
  const isLate = isSignIn && Date.now() - openedAt > SIGN_IN_WAITS_MS;
  // Whoever logs the last user out before they close that tab wants their own account, too.
  const isForOther = tabLock.hasOtherParty && !(isSignIn && currentUser.partyKey === null);
  const isOver = tabLock.hasWaited && (isLate || isForOther);
  if (isLost || (isOver && isSignIn)) platform.warnOfLink();
  const forget = () => inTab((tab) => tab.removeItem(AWAITS_SIGN_IN));
  if (!isOver && token) await platform.handleAutoSignIn(token);
  // A link to a room can wait there for minutes, although its user is signed in by now.
  if (!link || !signsIn(link)) forget();
  if (!isOver && link) await platform.handleLink(link);
  forget();
}
