export function tryParseUrl(text: string) {
  try {
    return new URL(text);
  } catch {
    return undefined;
  }
}
