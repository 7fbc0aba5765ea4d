import type { DesktopApi } from '../../../../../../shells/desktop/api.ts';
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

export function createCapture({ capture, info }: DesktopApi): Capture {
  const own: Capture = {
    ownWindowId: null,
    listWindows: async () => {
      const [windows, ownWindowId] = await Promise.all([capture.windows(), capture.own()]);
      own.ownWindowId = ownWindowId;
      return windows.map(({ id, icon, title }) => ({ id, name: title, thumbnailUrl: icon }));
    },
    prepare: async (windowId) => {
      // Only on Windows, the capture contains the sound, and only if it shows the whole screen. On Linux, the client
      // doesn't mute the computer during a share, so people would hear the sound twice. On Macs, `openSound` adds the
      // sound.
      const hasSound = windowId === null && info.system === 'windows' && (await hasLoudspeaker());
      await capture.choose(windowId === ANY_WINDOW ? null : windowId);
      return hasSound;
    },
    captured: (windowId) => capture.captured(windowId),
    ...(info.system === 'mac' && { openSound }),
  };
  return own;
}
