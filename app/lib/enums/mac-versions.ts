const FIRST = 5;
const LAST = 19;

/** The system's name for each release of its kernel up to 10.15, by the kernel's major version. */
export const MacVersionByDarwinVersion = new Map(
  Array.from({ length: LAST - FIRST + 1 }, (_, index) => [String(FIRST + index), `10.${index + 1}`]),
);

/** Since 10.15 the system counts its major versions on; with Darwin 25 it took the number of the year. */
export function macVersionOf(darwinMajor: number) {
  const known = MacVersionByDarwinVersion.get(String(darwinMajor));
  if (known) return known;
  return String(darwinMajor >= 25 ? darwinMajor + 1 : darwinMajor - 9);
}
