import { tryParseUrl } from '../../../lib/util/tryParseUrl.ts';

/** A link that opens the client. Its scheme and host are left out, because they differ between shells. */
export interface DeepLink {
  pathname: string;
  searchParams: URLSearchParams;
}

export function parseLink(text: string): DeepLink | null {
  const url = tryParseUrl(text);
  return url ? { pathname: url.pathname, searchParams: url.searchParams } : null;
}

/** Tells whether a link holds a code that signs somebody in. */
export const signsIn = ({ pathname }: DeepLink) => /^\/(guest|idp_login)\/?$/.test(pathname);

interface StartData {
  path?: unknown;
  params?: string | Record<string, string>;
}

const LINK = 'use_link_data';
const TOKEN = 'auto_sign_in_token';

/** Reads the link and the sign-in token from the page's address. `cleaned` is the address without them. */
export function readStartAddress(address: string) {
  const url = new URL(address);
  const text = url.searchParams.get(LINK);
  const token = url.searchParams.get(TOKEN);
  url.searchParams.delete(LINK);
  url.searchParams.delete(TOKEN);
  return { link: text === null ? null : linkOf(text), token, cleaned: url.href };
}

function linkOf(text: string): DeepLink | null {
  try {
    const { path, params } = JSON.parse(text) as StartData;
    return typeof path === 'string' ? { pathname: path, searchParams: new URLSearchParams(params) } : null;
  } catch {
    return null;
  }
}
