import { tryParseUrl } from './tryParseUrl.ts';

/**
 * Returns the address if it belongs to a web page, and null for all others. Addresses from outside could also open
 * scripts or files.
 */
export function webAddress(text: string | null | undefined) {
  const url = tryParseUrl(text ?? '');
  return url && /^https?:$/.test(url.protocol) ? url.href : null;
}
