/** The functions for paths that the desktop application offers. Paths differ between Windows, macOS and Linux. */
export interface PathFacility {
  normalize: (path: string) => string;
  isAbsolute: (path: string) => boolean;
}

const SCHEME = /^file:[\\/]{2}(?:[\\/]?(?=[a-z]:))?/i;

/** Returns the path that a file's address or a pasted path means, or undefined when it isn't an absolute path. */
export function parseFilePath(text: string, { normalize, isAbsolute }: PathFacility) {
  try {
    const path = normalize(decodeURIComponent(text.replace(SCHEME, '')));
    return isAbsolute(path) ? path : undefined;
  } catch {
    // The text has a "%" that can't be decoded. Even a pasted path such as `/100%.mp4` is refused here.
    return undefined;
  }
}
