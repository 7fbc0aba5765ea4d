const FIRST = 5;
const LAST = 19;

/** The macOS version for each major version of its kernel, Darwin, up to macOS 10.15. */
export const MacVersionByDarwinVersion = new Map(
  Array.from({ length: LAST - FIRST + 1 }, (_, index) => [String(FIRST + index), `10.${index + 1}`]),
);

/**
 * Returns the macOS version for a major version of Darwin. From macOS 11 to 15, it is Darwin's minus 9. From macOS 26
 * on, it is Darwin's plus 1.
 */
export function macVersionOf(darwinMajor: number) {
  const known = MacVersionByDarwinVersion.get(String(darwinMajor));
  if (known) return known;
  return String(darwinMajor >= 25 ? darwinMajor + 1 : darwinMajor - 9);
}
