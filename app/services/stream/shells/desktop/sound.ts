import type { Module } from '../../../platform/modules.ts';
import type Share from '../../share.ts';
import type Desktop from './desktop.ts';

/**
 * Silences the computer's loudspeakers during a share, if the settings ask for that. A share can end before the audio
 * module has answered, so each method checks whether the share still runs.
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
    } else if (automute && isSeen) await this.mute(audio, share);
  }

  /** Prepares the capture of the computer's sound. Resolves with a value by which the streamer finds the sound. */
  async prepareOnMac(share: Share): Promise<unknown> {
    const audio = await this.load();
    if (!audio || share.isStopped) return -1;
    const { socket, storage } = this.desktop.stream;
    share.onStop(() => this.desktop.wish(audio.setToDefaultAudio()));
    return audio.setToDuruAudio(!socket.hidden && storage.switchAudioOutput);
  }

  /** Silences this computer when its hidden share becomes visible to the room, if the settings ask for that. */
  async show() {
    const { automute, platform, storage, streamer } = this.desktop.stream;
    const audio = await this.load();
    if (!audio) return;
    const hasDevice = platform.platform === 'mac' || (await audio.hasDuruAudioDevice());
    if (!streamer || streamer.isStopped) return;
    if (hasDevice) {
      if (storage.switchAudioOutput) await audio.setToDuruAudio(true);
    } else if (automute) await this.mute(audio, streamer);
  }

  /** Mutes the computer until the share ends. */
  private async mute(audio: Module<'audio'>, share: Share) {
    share.isMuting = true;
    share.onStop(() => this.desktop.wish(audio.unmute()));
    await audio.mute();
  }

  private load() {
    return this.desktop.modules.use('audio').catch(() => null);
  }
}
