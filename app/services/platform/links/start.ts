import { firstScreen } from '../../../lib/util/firstScreen.ts';
import type PlatformService from '../index.ts';
import { readStartAddress } from './link.ts';

/** Follows the link in the page's address. In a browser, a link reaches the client as a parameter of the address. */
export async function followStartLink(platform: PlatformService) {
  const { cleaned, link, token } = readStartAddress(location.href);
  if (cleaned === location.href) return;
  // The token signs a user in, so it must stay neither in the address nor in the history.
  history.replaceState(history.state, '', cleaned);
  await firstScreen;
  // If the client is in use in another tab, wait until this tab may take over.
  await platform.tabLock.ready;
  if (token) await platform.handleAutoSignIn(token);
  if (link) await platform.handleLink(link);
}
