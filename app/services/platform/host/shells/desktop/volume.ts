import type PlatformService from '../../../index.ts';
import type { NativeModules } from '../../../modules.ts';

/** The box gets the volume only after this pause, because Windows reports every step of a moving slider. */
const PAUSE_MS = 50;

/**
 * When the volume of a Windows computer changes, the client sets the same volume on the room's display that shows this
 * computer's share.
 */
export function followVolume(modules: NativeModules, platform: PlatformService) {
  const { logger, signal } = platform;
  let timer: number | undefined;

  async function tellBox(percent: number, muted: boolean) {
    const { myDisplay } = platform.socket;
    if (!myDisplay) return;
    const volume = percent / 100;
    platform.setConfig('volume', volume);
    await platform.socket.setVolume(volume, myDisplay.id);
    if (platform.stream.streamer?.isMuting) return;
    platform.setConfig('mute', muted);
    await platform.socket.setMute(muted, myDisplay.id);
  }

  const stop = modules.listen('audio', (event, volume, muted) => {
    if (event !== 'volume') return;
    clearTimeout(timer);
    timer = window.setTimeout(() => {
      tellBox(Number(volume), muted === true).catch((error: unknown) => {
        logger.warn('the box did not take the volume', { error });
      });
    }, PAUSE_MS);
  });
  signal.addEventListener('abort', stop);

  // If the application has crashed during a share, the computer may still send its sound to a virtual device, where
  // nobody hears it.
  const restore = async () => {
    const audio = await modules.use('audio');
    if (await audio.hasDuruAudioDevice()) await audio.setToDefaultAudio();
  };
  restore().catch((error: unknown) => logger.warn('audio module failed to load', { error }));
}
