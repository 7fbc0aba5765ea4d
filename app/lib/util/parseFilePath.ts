/** What the platform knows of paths; they differ from system to system. */
export interface PathFacility {
  normalize: (path: string) => string;
  isAbsolute: (path: string) => boolean;
}

const SCHEME = /^file:[\\/]{2}(?:[\\/]?(?=[a-z]:))?/i;

/** The path that a file address or a pasted path means; nothing when it isn't an absolute one. */
export function parseFilePath(text: string, { normalize, isAbsolute }: PathFacility) {
  try {
    const path = normalize(decodeURIComponent(text.replace(SCHEME, '')));
    return isAbsolute(path) ? path : undefined;
  } catch {
    // A stray "%" can't be decoded, so the text is no address that anybody made.
    return undefined;
  }
}
