import { firstScreen } from '../../../lib/util/firstScreen.ts';
import type PlatformService from '../index.ts';
import { parseLink } from '../links/link.ts';

/** A link that came with the start waits for the first screen: the router is still at work there. */
export async function followLink(platform: PlatformService, text: string) {
  const link = parseLink(text);
  // Links carry guest codes and sign-ins, which no log may hold.
  if (!link) return platform.logger.warn('invalid link');
  platform.logger.info('handling link', { path: link.pathname });
  await firstScreen;
  await platform.handleLink(link);
}
