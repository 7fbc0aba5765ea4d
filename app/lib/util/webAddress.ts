import { tryParseUrl } from './tryParseUrl.ts';

/** What may be opened of addresses from outside: pages of the web, never scripts or files. */
export function webAddress(text: string | null | undefined) {
  const url = tryParseUrl(text ?? '');
  return url && /^https?:$/.test(url.protocol) ? url.href : null;
}
