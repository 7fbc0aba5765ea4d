import { untilDoneOrSilent } from '../socket/patience.ts';
import type { DisplayRecord } from '../socket/index.ts';
import type PlatformService from './index.ts';

/**
 * How long to wait between hiding the client's window and freezing or capturing the shared picture. Is 0 in shells that
 * can't hide their window.
 */
const HIDING_MS = { capacitor: 0, electron: 1000, chrome: 1000, browser: 0 };
/**
 * How long to wait before the shared picture is frozen. This is longest on phones: the client can't hide itself there,
 * so the user needs time to open another application.
 */
const FREEZING_MS = { ...HIDING_MS, capacitor: 10_000 };

const delayWith =
  (margins: typeof HIDING_MS) =>
  ({ socket, wrapper }: PlatformService, display: DisplayRecord | null | undefined) =>
    display && socket.displayIsMyActiveStream(display) ? socket.smoothness + margins[wrapper] : 0;

/**
 * Returns how many milliseconds the box must wait before it freezes the picture on a display, so that this client's
 * window can leave the picture first. Is 0 unless this client is sharing there.
 */
export const freezeDelay = delayWith(FREEZING_MS);
export const screenshotDelay = delayWith(HIDING_MS);

/** Returns a function that brings the window back once. After that, the user may have minimised it again. */
function minimizeWindow({ host }: PlatformService) {
  let isAway = true;
  host.window.minimize();
  return () => {
    if (isAway) host.window.unminimize();
    isAway = false;
  };
}

/**
 * Takes the client's window out of the shared picture, and then freezes the picture. If the box refuses or stays
 * silent, the window comes back, so that the user sees that the class still watches. Otherwise the caller must call the
 * returned function when the picture is frozen, to bring the window back.
 */
export async function moveOrMinimizeAndFreezeStream(
  platform: PlatformService,
  freeze: boolean,
  delay: number,
  { id }: DisplayRecord,
  minimise: boolean,
) {
  const moved = await platform.host.window.leaveSharedDisplay();
  const bringBack = minimise && !moved ? minimizeWindow(platform) : () => {};
  const change = platform.socket.freezeStream(freeze, delay, id);
  void untilDoneOrSilent(change).then((isDone) => isDone || bringBack());
  try {
    await change;
  } catch (error) {
    bringBack();
    throw error;
  }
  return bringBack;
}
