import type { DisplayRecord } from '../socket/index.ts';
import type PlatformService from './index.ts';

/** In ms. For this long after it was hidden, the client's window may still be visible in the shared picture. */
const HIDING = { capacitor: 0, electron: 1000, chrome: 1000, browser: 0 };
/** Phones need longer, because they show a screen of their own first. */
const FREEZING = { ...HIDING, capacitor: 10_000 };

const delayWith =
  (margins: typeof HIDING) =>
  ({ socket, wrapper }: PlatformService, display: DisplayRecord | null | undefined) =>
    display && socket.displayIsMyActiveStream(display) ? socket.smoothness + margins[wrapper] : 0;

/** How long the box should wait, in ms, before it freezes or captures this client's own share. */
export const freezeDelay = delayWith(FREEZING);
export const screenshotDelay = delayWith(HIDING);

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
