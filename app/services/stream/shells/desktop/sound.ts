import { sleep } from '../../../../lib/util/sleep.ts';
import type { Module } from '../../../platform/modules.ts';
import type Share from '../../share.ts';
import type Desktop from './desktop.ts';

/** Within this time, Windows has reported that a share has muted the computer. */
const REPORT_MS = 3000;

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

  /** Mutes the computer until the share ends. A computer that its user has muted stays so. */
  private async mute(audio: Module<'audio'>, share: Share) {
    const { stream, wish } = this.desktop;
    if (stream.computerMutedBy && stream.computerMutedBy !== 'ended share') return;
    stream.computerMutedBy = 'unreported share';
    share.onStop(() => {
      if (!stream.computerMutedBy || stream.computerMutedBy === 'user') return;
      stream.computerMutedBy = 'ended share';
      wish(audio.unmute());
    });
    await audio.mute();
    void this.endWait(share);
  }

  /** Windows doesn't report the mute of a computer that was silent before. Its next report then counts again. */
  private async endWait(share: Share) {
    await sleep(REPORT_MS);
    const { stream } = this.desktop;
    if (!share.isStopped && stream.computerMutedBy === 'unreported share') stream.computerMutedBy = 'share';
  }

  private load() {
    return this.desktop.modules.use('audio').catch(() => null);
  }
}
