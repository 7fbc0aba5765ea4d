/** Percent signs stand for bytes, which needn't be text. */
const percentDecode = (text: string) =>
  text
    .replace(/[^ -~]+/gu, encodeURIComponent)
    .replace(/%([\da-f]{2})/gi, (_code, byte: string) => String.fromCharCode(parseInt(byte, 16)));

/** The content of a data URL, without a request: a page's content policy may forbid that. */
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
