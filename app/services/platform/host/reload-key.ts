import type { Activity } from '../../busy/index.ts';
import type PlatformService from '../index.ts';

/** F5 and Control-R don't reload the page while one of these activities runs. */
const ENDING: Activity[] = ['announcement', 'drawing', 'film', 'setup', 'share'];

/**
 * Keeps F5 and Control-R from reloading the page while a reload would end something. Teachers press F5 by accident,
 * because it also starts slide shows. Control-Shift-R always reloads, for a page that hangs.
 */
export function guardReloadKey({ busy, signal }: PlatformService) {
  const guard = (event: KeyboardEvent) => {
    const { ctrlKey, key, metaKey, shiftKey } = event;
    const isReload = key === 'F5' || (key.toLowerCase() === 'r' && (ctrlKey || metaKey) && !shiftKey);
    if (isReload && (busy.with(...ENDING) || busy.emergency.isDelivering)) event.preventDefault();
  };
  document.addEventListener('keydown', guard, { capture: true, signal });
}
