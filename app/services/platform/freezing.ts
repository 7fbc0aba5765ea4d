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

/**
 * Takes the client's window out of the shared picture, and then freezes the picture. If that fails, the window comes
 * back, so that the user sees that the class still watches.
 */
export async function moveOrMinimizeAndFreezeStream(
  { host, socket }: PlatformService,
  freeze: boolean,
  delay: number,
  { id }: DisplayRecord,
  minimise: boolean,
) {
  const moved = await host.window.leaveSharedDisplay();
  const isHidden = minimise && !moved;
  if (isHidden) host.window.minimize();
  try {
    await socket.freezeStream(freeze, delay, id);
  } catch (error) {
    if (isHidden) host.window.unminimize();
    throw error;
  }
}
