import { firstScreen } from '../../../lib/util/firstScreen.ts';
import type PlatformService from '../index.ts';
import { parseLink } from '../links/link.ts';

/** Follows a link that the shell has received. During the start, the link waits until the router has shown a screen. */
export async function followLink(platform: PlatformService, text: string) {
  const link = parseLink(text);
  // Don't log the whole link: it can contain a code with which somebody signs in.
  if (!link) return platform.logger.warn('invalid link');
  platform.logger.info('handling link', { path: link.pathname });
  await firstScreen;
  await platform.handleLink(link);
}
