export function tryParseJson<Fallback = Record<string, unknown>>(text: string, fallback?: Fallback): unknown {
  try {
    return JSON.parse(text) as unknown;
  } catch {
    return fallback === undefined ? {} : fallback;
  }
}
