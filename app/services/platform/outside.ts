import type { Settings } from '../storage/settings.ts';

/** Web addresses, mails, and the phone shops that update buttons lead to. */
const OPENABLE = new Set(['http:', 'https:', 'mailto:', 'itms-apps:', 'market:']);

// What looks like `example.com:8080` is a host with its port.
const HAS_SCHEME = /^[a-z][a-z\d+.-]*:(?!\d)/i;

/** The address behind a text, which may come from anybody in the room; nothing when it would do more than open a page. */
export function openableAddress(text: string): string | undefined {
  const address = text.trim();
  try {
    const { protocol, href } = new URL(HAS_SCHEME.test(address) ? address : `https://${address}`);
    return OPENABLE.has(protocol) ? href : undefined;
  } catch {
    return undefined;
  }
}

/** Lets the libraries tell what they do, some or all of them. */
export async function setDebugLogging(choice: Settings['debug_logging'] | undefined) {
  const { default: debug } = await import('debug');
  const namespaces = { all: '*', duru: 'duru-client:*', none: '' }[choice ?? 'none'];
  if (namespaces) debug.enable(namespaces);
  else debug.disable();
}
