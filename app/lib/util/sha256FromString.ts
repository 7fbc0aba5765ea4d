import { toHex } from './toHex.ts';

const hex = (bytes: Uint8Array) => Array.from(bytes, toHex).join('');

/** Returns 64 lower-case hexadecimal digits. */
export async function sha256FromString(text: string): Promise<string> {
  const bytes = new TextEncoder().encode(text);
  if (isSecureContext) return hex(new Uint8Array(await crypto.subtle.digest('SHA-256', bytes)));
  // Browsers offer `crypto.subtle` only to secure pages.
  const { sha256 } = await import('@noble/hashes/sha2.js');
  return hex(sha256(bytes));
}
