import type Share from '../../share.ts';
import type Desktop from './desktop.ts';

/**
 * While the computer's sound comes from the display, its own loudspeakers are silent. A share can end while the module
 * answers, and nobody would give the sound back after that.
 */
export default class Sound {
  constructor(private desktop: Desktop) {}

  async prepareOnWindows(share: Share) {
    const audio = await this.load();
    if (!audio) return;
    const { automute, socket, storage } = this.desktop.stream;
    const isSeen = !socket.hidden;
    const hasDevice = await audio.hasDuruAudioDevice();
    if (share.isStopped) return;
    if (hasDevice) {
      share.onStop(() => this.desktop.wish(audio.setToDefaultAudio()));
      await audio.setToDuruAudio(isSeen && storage.switchAudioOutput);
    } else if (automute) {
      share.onStop(() => this.desktop.wish(audio.unmute()));
      if (isSeen) await audio.mute();
    }
  }

  /** Resolves with what the streamer needs to find the sound. */
  async prepareOnMac(share: Share): Promise<unknown> {
    const audio = await this.load();
    if (!audio || share.isStopped) return -1;
    const { socket, storage } = this.desktop.stream;
    share.onStop(() => this.desktop.wish(audio.setToDefaultAudio()));
    return audio.setToDuruAudio(!socket.hidden && storage.switchAudioOutput);
  }

  /** A hidden share can be seen now. */
  async show() {
    const { automute, platform, storage, streamer } = this.desktop.stream;
    const audio = await this.load();
    if (!audio) return;
    const hasDevice = platform.platform === 'mac' || (await audio.hasDuruAudioDevice());
    if (!streamer || streamer.isStopped) return;
    if (hasDevice) {
      if (storage.switchAudioOutput) await audio.setToDuruAudio(true);
    } else if (automute) await audio.mute();
  }

  private load() {
    return this.desktop.modules.use('audio').catch(() => null);
  }
}
