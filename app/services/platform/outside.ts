import Logger from '../../lib/logger/index.ts';
import { loadPart } from '../../lib/util/loadPart.ts';
import type { Settings } from '../storage/settings.ts';

/** Web pages, mails, and the app stores of phones, which update buttons open. */
const OPENABLE = new Set(['http:', 'https:', 'mailto:', 'itms-apps:', 'market:']);

// `example.com:8080` has no scheme, but a port.
const HAS_SCHEME = /^[a-z][a-z\d+.-]*:(?!\d)/i;

/** Undefined for texts that must not be opened, such as `javascript:` addresses. */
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

/** Switches the debug output of the libraries on or off. It is off until somebody chooses it, here or in the browser. */
export async function setDebugLogging(choice: Settings['debug_logging']) {
  if (choice === 'none' && !localStorage.getItem('debug')) return;
  const { default: debug } = await loadPart(() => import('debug'));
  // Past our own log: this output has secrets in it, and users send the log in.
  debug.log = Logger.originalConsole.log;
  const namespaces = { all: '*', duru: 'duru-client:*', none: '' }[choice];
  if (namespaces) debug.enable(namespaces);
  else debug.disable();
}
