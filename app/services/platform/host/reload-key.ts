import type PlatformService from '../index.ts';

/** The key also starts slide shows, and some hit it while they teach. A reload would end all that runs in the page. */
export function guardReloadKey({ busy, signal }: PlatformService) {
  const guard = (event: KeyboardEvent) => {
    const isReload = event.key === 'F5' || (event.key.toLowerCase() === 'r' && (event.ctrlKey || event.metaKey));
    if (isReload && busy.with()) event.preventDefault();
  };
  document.addEventListener('keydown', guard, { capture: true, signal });
}
