import type { WindowRole } from '../../../../../../shells/desktop/api.ts';
import type { PackagedAppApi } from '../../../../../../shells/packaged/api.ts';
import type { ToolbarPosition } from '../../../../../lib/enums/index.ts';
import { inTime } from '../../../../../lib/util/inTime.ts';
import type PlatformService from '../../../index.ts';
import { pageWindow } from '../../browser/window.ts';
import type { WindowControls, WindowOperations } from '../../index.ts';
import { sharingNotice } from '../../still-sharing.ts';

const NORMAL = { width: 960, height: 600 };
/**
 * The smallest size of the normal window. It includes the bar with the window's buttons, which the client draws above
 * its screens.
 */
const SMALLEST = { width: 960, height: 645 };
const SHRUNK = { width: 480, height: 270 };
/** After this time, the next change of the window begins, even if the last change hangs. */
const TIMEOUT_MS = 5000;

/** The window's state, such as "maximized". */
let state = 'normal';

/**
 * Finds out how the page before this one has left the window, and ends full screen. Otherwise the whiteboard would take
 * it for the user's wish, and leave the window so.
 */
export async function takeOver({ window }: PackagedAppApi) {
  ({ state } = await window.state());
  if (state !== 'fullscreen') return;
  await window.restore();
  ({ state } = await window.state());
}

/** The application's window has no frame, so the client also draws the buttons of the window. */
export function createWindow(shell: PackagedAppApi, platform: PlatformService) {
  const { window: host } = shell;
  /** The window's normal size, which it gets back after it was a small toolbar. */
  let normal = NORMAL;
  let role: WindowRole = { is: 'client' };
  /**
   * Resolves when the latest change of the window has ended. A change can have several steps, so the next change waits
   * for this.
   */
  let last: Promise<unknown> = Promise.resolve();

  function change(steps: () => Promise<unknown>) {
    last = last
      .then(() => inTime(steps(), TIMEOUT_MS))
      .catch((error: unknown) => platform.logger.warn('the window did not change', { error }));
    return last;
  }

  async function restoreWithin(largest: typeof NORMAL) {
    await host.restore();
    await host.limit({ largest });
  }

  const cornerFor = (position: ToolbarPosition, { width, height }: typeof NORMAL) => {
    const { x: left, y: top } = platform.getToolbarCoords(position, width, height, screen.width, screen.height);
    return { left, top };
  };

  async function becomeToolbar({ width, height, position }: Extract<WindowRole, { is: 'toolbar' }>) {
    await host.restore();
    if (role.is !== 'toolbar') {
      const before = await host.state();
      normal = { width: before.width, height: before.height };
    }
    const size = { width: Math.floor(width), height: Math.floor(height) };
    await host.limit({ smallest: size, largest: size });
    await host.place(position ? { ...size, ...cornerFor(position, { width, height }) } : size);
    await host.keepOnTop(true);
  }

  async function leaveToolbar() {
    const before = await host.state();
    await host.keepOnTop(false);
    await host.limit({ smallest: SMALLEST, largest: null });
    await host.place({ ...normal, ...cornerFor('center_center', normal) });
    // The whiteboard may have asked for this while the window was still a toolbar.
    if (before.state === 'fullscreen') await host.fullscreen(true);
  }

  async function become(next: WindowRole) {
    if (next.is === 'toolbar') await becomeToolbar(next);
    else if (role.is === 'toolbar') await leaveToolbar();
    else await restoreWithin(next.is === 'client' ? NORMAL : SHRUNK);
    role = next;
  }

  const window: WindowOperations = {
    ...pageWindow,
    show: () => void change(host.show),
    hide: () => void change(host.hide),
    minimize: () => void change(host.minimise),
    unminimize: () => void change(host.show),
    maximize: () =>
      void change(async () => {
        await host.limit({ largest: null });
        await host.maximise();
      }),
    unmaximize: () => void change(() => restoreWithin(NORMAL)),
    become: (next) => void change(() => become(next)),
    getIsFullscreen: () => state === 'fullscreen',
    setFullscreen: async (on) => void (await change(() => host.fullscreen(on))),
  };

  const controls: WindowControls = {
    isMaximised: () => state === 'maximized',
    onChanged: (handle) => shell.on('window.changed', handle),
    hide: () => {
      window.hide();
      const notice = sharingNotice(platform);
      if (!notice || Notification.permission !== 'granted') return;
      // Nobody would see a notice in the hidden page.
      const shown = new Notification('Duru', { body: notice.text });
      shown.onclick = () => window.show();
    },
    close: () => void change(host.close),
  };

  shell.on('window.changed', (now) => {
    const wasFullscreen = window.getIsFullscreen();
    state = now;
    if (window.getIsFullscreen() !== wasFullscreen) platform.fullscreenChanged();
  });
  return { controls, window };
}
