/** Decodes `%41` to the byte 0x41. `decodeURIComponent` would fail on bytes that aren't text. */
const percentDecode = (text: string) =>
  text
    .replace(/[^ -~]+/gu, encodeURIComponent)
    .replace(/%([\da-f]{2})/gi, (_code, byte: string) => String.fromCharCode(parseInt(byte, 16)));

/** Decodes a data URL without a request, because a page's content policy may forbid requests to data URLs. */
export function decodeDataUrl(url: string): Blob {
  const comma = url.indexOf(',');
  if (comma < 0 || !/^data:/i.test(url)) throw new Error('not a data URL');
  const head = url.slice('data:'.length, comma);
  const type = head.replace(/; *base64$/i, '');
  const body = url.slice(comma + 1);
  const letters = type === head ? percentDecode(body) : atob(body.includes('%') ? percentDecode(body) : body);
  const bytes = new Uint8Array(letters.length);
  for (let place = 0; place < letters.length; place += 1) bytes[place] = letters.charCodeAt(place);
  return new Blob([bytes], { type: type || 'text/plain' });
}
