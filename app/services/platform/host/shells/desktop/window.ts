import type { DesktopApi, WindowRole } from '../../../../../../shells/desktop/api.ts';
import type PlatformService from '../../../index.ts';
import type { NativeModules } from '../../../modules.ts';
import { pageWindow } from '../../browser/window.ts';
import type { WindowOperations } from '../../index.ts';
import { dragWindow } from './drag.ts';

const FULLSCREEN = matchMedia('(display-mode: fullscreen)');

/** Shows the browser's menu only in text fields, for cut, copy and paste. Elsewhere it has items such as "Back". */
function keepMenuForTexts(event: Event) {
  const isText = event.target instanceof Element && event.target.closest('input, textarea, [contenteditable]');
  if (!isText) event.preventDefault();
}

/** The page only tells what it is. The program around it decides what this means for the window. */
export function createWindow(shell: DesktopApi, platform: PlatformService, modules: NativeModules) {
  const { window: host } = shell;
  const wish = (change: Promise<unknown>) =>
    change.catch((error: unknown) => platform.logger.warn('the window did not change', { error }));

  /** Brings the window to the front with a native module. Only Windows needs this. */
  async function comeForward() {
    const util = await modules.use('util').catch(() => null);
    const handle = util && (await host.handle());
    if (handle) await util.forceFocus(handle);
  }
  const stopFollowing = shell.on('window.shown', () => {
    if (shell.info.system !== 'windows') return;
    comeForward().catch((error: unknown) => platform.logger.warn('the window may be behind others', { error }));
  });

  const { signal } = platform;
  signal.addEventListener('abort', stopFollowing);
  FULLSCREEN.addEventListener('change', platform.fullscreenChanged, { signal });
  document.addEventListener('contextmenu', keepMenuForTexts, { signal });

  let role: WindowRole = { is: 'client' };
  /** How many dialogs of the browser are open in the window. */
  let dialogs = 0;
  // When the user enlarges the toolbar, its window must grow with it.
  const growToolbar = () => {
    if (role.is === 'toolbar' && dialogs === 0) void wish(host.become({ ...role, position: undefined }));
  };
  addEventListener('resize', growToolbar, { signal });

  /** Shows the whole client for a dialog of the browser, because a toolbar or a minimised window would hide it. */
  async function makeRoom() {
    dialogs += 1;
    await wish(host.become({ is: 'client' }));
    await wish(host.show());
    return () => {
      dialogs -= 1;
      if (dialogs === 0) void wish(host.become(role));
    };
  }

  const window: WindowOperations = {
    ...pageWindow,
    show: () => void wish(host.show()),
    hide: () => void wish(host.hide()),
    minimize: () => {
      platform.logger.info('minimising electron window');
      void wish(host.minimise());
    },
    unminimize: () => {
      platform.logger.info('unminimising electron window');
      void wish(host.show());
    },
    drag: () => dragWindow((place) => wish(host.move(place))),
    become: (next) => {
      // A toolbar that only gets another size has no `position`. Keep the first one for its return after a dialog.
      const position = role.is === 'toolbar' ? role.position : undefined;
      role = next.is === 'toolbar' ? { ...next, position: next.position ?? position } : next;
      if (dialogs === 0) void wish(host.become(next));
    },
    getIsFullscreen: () => FULLSCREEN.matches,
    setFullscreen: async (on) => void (await wish(host.fullscreen(on))),
    getWindowHandle: host.handle,
    getAppDisplayId: async () => {
      const id = await host.display().catch(() => null);
      return id === null ? null : Number(id);
    },
    leaveSharedDisplay: async () => {
      if (!(await platform.stream.appIsOnVirtualDisplay())) return false;
      await wish(host.leaveDisplay());
      return true;
    },
  };
  return { makeRoom, window };
}
