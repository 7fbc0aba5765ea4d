import type { DesktopApi, Display } from '../../../../../../shells/desktop/api.ts';
import type { DisplayChange, Displays } from '../../index.ts';

/** The list of displays is read this often while a caller follows it, because no event tells of a new display. */
const PERIOD_MS = 500;

const idsOf = (displays: Display[]) => displays.map(({ id }) => id);

function changeBetween(before: Display[], after: Display[]): DisplayChange | null {
  if (idsOf(after).some((id) => !idsOf(before).includes(id))) return 'added';
  if (idsOf(before).some((id) => !idsOf(after).includes(id))) return 'removed';
  return JSON.stringify(before) === JSON.stringify(after) ? null : 'changed';
}

export const createDisplays = ({ displays: { list } }: DesktopApi): Displays => ({
  list,
  follow: (handle) => {
    let last: Promise<Display[]> = list();
    const timer = setInterval(() => {
      const before = last;
      last = before.then(list, list);
      void Promise.all([before, last]).then(
        ([old, current]) => {
          const change = changeBetween(old, current);
          if (change) handle(change);
        },
        () => {}, // if the list can't be read, the timer soon tries again
      );
    }, PERIOD_MS);
    return () => clearInterval(timer);
  },
});
