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

  /** Without `muted`, the display stays as loud or as silent as it is. */
  async function tellBox(percent: number, muted?: boolean) {
    const { myDisplay } = platform.socket;
    if (!myDisplay) return;
    const volume = percent / 100;
    platform.setConfig('volume', volume);
    await platform.socket.setVolume(volume, myDisplay.id);
    if (muted === undefined) return;
    platform.setConfig('mute', muted);
    await platform.socket.setMute(muted, myDisplay.id);
  }

  const stop = modules.listen('audio', (event, volume, muted) => {
    if (event !== 'volume') return;
    const { stream } = platform;
    const isMuted = muted === true;
    // A share mutes this computer, so that the sound comes from the room's display only. The display must go on as it is.
    // Until Windows reports this mute, its reports can still be about the end of the last share.
    if (stream.computerMutedBy === 'unreported share') {
      if (isMuted) stream.computerMutedBy = 'share';
      return;
    }
    // The box may still list the ended share, or already the next one. Neither must get the volume of this computer.
    if (stream.computerMutedBy === 'ended share' && !isMuted) {
      stream.computerMutedBy = null;
      return;
    }
    const isShared = isMuted && stream.computerMutedBy === 'share';
    if (!isShared) stream.computerMutedBy = isMuted ? 'user' : null;
    clearTimeout(timer);
    timer = window.setTimeout(() => {
      tellBox(Number(volume), isShared ? undefined : isMuted).catch((error: unknown) => {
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
