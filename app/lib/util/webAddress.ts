import { tryParseUrl } from './tryParseUrl.ts';

/**
 * Returns the address if it begins with `https:` or `http:`, and otherwise null. Addresses from outside could also open
 * scripts or files.
 */
export function webAddress(text: string | null | undefined) {
  const url = tryParseUrl(text ?? '');
  return url && /^https?:$/.test(url.protocol) ? url.href : null;
}
