import type { DesktopApi } from '../../../../../../shells/desktop/api.ts';
import type Logger from '../../../../../lib/logger/index.ts';
import { ANY_WINDOW, type Capture } from '../../../capture.ts';

/** The virtual device from which the client records the sound of a Mac. */
const SOUND_DEVICE = 'Duru (Virtual)';

async function openSound(quality: MediaTrackConstraints) {
  const { mediaDevices } = navigator;
  const devices = await mediaDevices.enumerateDevices();
  const device = devices.find(({ kind, label }) => kind === 'audioinput' && label === SOUND_DEVICE);
  if (!device) return null;
  const sound = await mediaDevices.getUserMedia({ audio: { ...quality, deviceId: { exact: device.deviceId } } });
  return sound.getAudioTracks()[0] ?? null;
}

/** A capture with sound fails completely on a computer without a loudspeaker. */
async function hasLoudspeaker() {
  const devices = await navigator.mediaDevices.enumerateDevices();
  return devices.some(({ kind }) => kind === 'audiooutput');
}

/** `makeRoom` gives the browser's dialog room in the client's window, and resolves with a function that ends this. */
export function createCapture(
  { capture, displays, info }: DesktopApi,
  logger: Logger,
  makeRoom: () => Promise<() => void>,
): Capture {
  /** The browser shares a chosen window, or the computer's only screen, without asking the user. */
  async function opensDialog(windowId: string | null) {
    if (windowId !== null) return windowId === ANY_WINDOW;
    const screens = await displays.list().catch(() => []);
    return screens.length !== 1;
  }

  const own: Capture = {
    ownWindowId: null,
    findOwnWindow: async () => (own.ownWindowId = await capture.own()),
    listWindows: async () => {
      const [windows] = await Promise.all([capture.windows(), own.findOwnWindow()]);
      return windows.map(({ id, icon, title }) => ({ id, name: title, thumbnailUrl: icon }));
    },
    prepare: async (windowId) => {
      // Only on Windows, the capture contains the sound, and only if it shows the whole screen. On Linux, the client
      // doesn't mute the computer during a share, so people would hear the sound twice. On Macs, `openSound` adds the
      // sound.
      const hasSound = windowId === null && info.system === 'windows' && (await hasLoudspeaker());
      const chosen = windowId === ANY_WINDOW ? null : windowId;
      const giveRoomBack = (await opensDialog(windowId)) ? await makeRoom() : undefined;
      await capture.choose(chosen);
      const end = () => {
        giveRoomBack?.();
        if (chosen === null) return;
        capture.captured(chosen).catch((error: unknown) => {
          logger.warn('the window still has a wrong title', { error });
        });
      };
      return { end, hasSound };
    },
    ...(info.system === 'mac' && { openSound }),
  };
  return own;
}
