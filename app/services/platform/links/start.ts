import { firstScreen } from '../../../lib/util/firstScreen.ts';
import type PlatformService from '../index.ts';
import { readStartAddress } from './link.ts';

/** A web page can't be opened by a link of its own, so its address carries the link as a parameter. */
export async function followStartLink(platform: PlatformService) {
  const { cleaned, link, token } = readStartAddress(location.href);
  if (cleaned === location.href) return;
  // The token signs somebody in. It must not stay in the address, nor in the history.
  history.replaceState(history.state, '', cleaned);
  await firstScreen;
  // Another tab may be in use. This one has nothing to show until then.
  await platform.tabLock.ready;
  if (token) await platform.handleAutoSignIn(token);
  if (link) await platform.handleLink(link);
}
