import type { DisplayRecord } from '../socket/index.ts';
import type PlatformService from './index.ts';

/** After the client's window was hidden, it may still be visible in the shared picture for this long. */
const HIDING_MS = { capacitor: 0, electron: 1000, chrome: 1000, browser: 0 };
/**
 * Phones can't minimise the client. The user gets this time to open another application, which the frozen picture then
 * shows.
 */
const FREEZING_MS = { ...HIDING_MS, capacitor: 10_000 };

const delayWith =
  (margins: typeof HIDING_MS) =>
  ({ socket, wrapper }: PlatformService, display: DisplayRecord | null | undefined) =>
    display && socket.displayIsMyActiveStream(display) ? socket.smoothness + margins[wrapper] : 0;

/** How long the box should wait, in ms, before it freezes or captures this client's own share. */
export const freezeDelay = delayWith(FREEZING_MS);
export const screenshotDelay = delayWith(HIDING_MS);

export async function moveOrMinimizeAndFreezeStream(
  { host, socket }: PlatformService,
  freeze: boolean,
  delay: number,
  { id }: DisplayRecord,
  minimise: boolean,
) {
  const moved = await host.window.leaveSharedDisplay();
  if (!moved && minimise) host.window.minimize();
  await socket.freezeStream(freeze, delay, id);
}
