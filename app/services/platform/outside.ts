import Logger from '../../lib/logger/index.ts';
import type { Settings } from '../storage/settings.ts';

/** The schemes of web pages, mails and the app stores of phones. */
const OPENABLE = new Set(['http:', 'https:', 'mailto:', 'itms-apps:', 'market:']);

// A colon with a digit behind it doesn't end a scheme. It begins a port, as in `example.com:8080`.
const HAS_SCHEME = /^[a-z][a-z\d+.-]*:(?!\d)/i;

/**
 * Returns the complete address that a text stands for: `https://example.com/` for `example.com`. Returns undefined for
 * texts that must not be opened, such as `javascript:` addresses.
 */
export function openableAddress(text: string): string | undefined {
  const address = text.trim();
  try {
    const { protocol, href } = new URL(HAS_SCHEME.test(address) ? address : `https://${address}`);
    return OPENABLE.has(protocol) ? href : undefined;
  } catch {
    return undefined;
  }
}

export const isWebAddress = (text: string) => /^https?:/.test(openableAddress(text) ?? '');

/**
 * Switches the output of the package `debug` on or off. The client and its libraries write to it. It is off until the
 * user switches it on.
 */
export async function setDebugLogging(choice: Settings['debug_logging']) {
  if (choice === 'none' && !localStorage.getItem('debug')) return;
  const { default: debug } = await import('debug');
  // Write to the browser's console only: this output contains secrets, and users send us the client's own log.
  debug.log = Logger.originalConsole.log;
  const namespaces = { all: '*', duru: 'duru-client:*', none: '' }[choice];
  if (namespaces) debug.enable(namespaces);
  else debug.disable();
}
