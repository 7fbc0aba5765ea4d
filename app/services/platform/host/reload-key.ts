import type PlatformService from '../index.ts';

/** The key also starts slide shows, and some hit it while they teach. A reload would end what their room sees. */
export function guardReloadKey({ busy, signal }: PlatformService) {
  const guard = (event: KeyboardEvent) => {
    const isReload = event.key === 'F5' || (event.key.toLowerCase() === 'r' && (event.ctrlKey || event.metaKey));
    if (isReload && busy.with('share', 'film', 'drawing')) event.preventDefault();
  };
  document.addEventListener('keydown', guard, { capture: true, signal });
}
