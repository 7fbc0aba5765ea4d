import type { Activity } from '../../busy/index.ts';
import type PlatformService from '../index.ts';

/** A reload ends these. It ends no poll and no emergency, and helps where a dialog or a form hangs. */
const ENDING: Activity[] = ['announcement', 'drawing', 'film', 'setup', 'share'];

/**
 * The key also starts slide shows, and some hit it while they teach. Nobody hits Control-Shift-R by accident, so that
 * always reloads a page that hangs.
 */
export function guardReloadKey({ busy, signal }: PlatformService) {
  const guard = (event: KeyboardEvent) => {
    const { ctrlKey, key, metaKey, shiftKey } = event;
    const isReload = key === 'F5' || (key.toLowerCase() === 'r' && (ctrlKey || metaKey) && !shiftKey);
    if (isReload && (busy.with(...ENDING) || busy.emergency.isDelivering)) event.preventDefault();
  };
  document.addEventListener('keydown', guard, { capture: true, signal });
}
