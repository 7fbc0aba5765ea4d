import { service } from '@ember/service';
import { tracked } from '@glimmer/tracking';
import { createTypedEvented } from '../../lib/bases/typed-events.ts';
import Span from '../../lib/util/span.ts';
import type PlatformService from '../platform/index.ts';
import type SocketService from '../socket/index.ts';
import type { BoxBroadcastState, BroadcastStatus, DestinationBox } from './boxes.ts';
import type Transmission from './transmission.ts';

/** A box gets this long to answer, and then as long again to prepare its player. */
export const BOX_CONNECTION_TIMEOUT_MS = 10_000;
export const BOX_START_TIMEOUT_MS = 10_000;

interface Events {
  /** This event comes when half of the boxes play the announcement, which now counts as running. */
  broadcastStatusReady: [];
  /**
   * This event comes when the announcement fails, for example because more than half of the boxes can't play it. Read
   * `broadcastStatus` at once: a moment later it is null.
   */
  broadcastStatusFailed: [];
  /** This event comes when more than half of the boxes have reported that they no longer play the announcement. */
  broadcastStatusStopped: [];
}

export interface BroadcastOptions {
  audioStream: MediaStream;
  videoStream: MediaStream;
  destinationBoxes: DestinationBox[];
  liveBroadcastGroupId: string;
  liveBroadcastId: string;
  /** The id that the client has made for this run of the announcement. */
  liveBroadcastSessionId: string;
  targetFrameRate: number;
  /** The highest bit rate of the picture, in bits per second. */
  targetQualityBitrate: number;
  userId: string;
  userName: string;
}

/** Sends one live announcement at a time to the boxes of a group, through the media server of the desktop shell. */
export default class BroadcastService extends createTypedEvented<Events>() {
  @service declare platform: PlatformService;
  @service declare socket: SocketService;

  /** How many boxes can play the running announcement, and how many can't. Is null while no announcement runs. */
  @tracked broadcastStatus: BroadcastStatus | null = null;
  boxesStates: BoxBroadcastState[] = [];

  #transmission?: Transmission;
  /** Ends with each stop, so that a start which is still loading its code notices it. */
  #span = new Span();

  get isRunning() {
    return this.#transmission !== undefined;
  }

  /** Resolves when the connection to the media server is being opened. After that, the events report what happens. */
  async startLiveBroadcast(options: BroadcastOptions) {
    this.logger.info('startLiveBroadcast', { boxes: options.destinationBoxes });
    if (this.isRunning) throw new Error('cannot start, announcement not cleaned up');
    this.#span.end();
    const isWanted = this.#span.watch();
    const { default: Transmission } = await import('./transmission.ts');
    if (isWanted()) this.#transmission = new Transmission(this, options);
  }

  async stopLiveBroadcast() {
    this.#span.end();
    const transmission = this.#transmission;
    if (!transmission) return;
    this.#transmission = undefined;
    transmission.end();
    this.boxesStates = [];
    this.broadcastStatus = null;
    try {
      await this.platform.host.mediaServer?.stop();
    } catch (error) {
      this.logger.warn('the media server did not stop', { error });
    }
  }

  /** Sends the sound of another microphone from now on. */
  async switchBroadcastAudioTrack(stream: MediaStream) {
    await this.#transmission?.switchAudio(stream);
  }

  updateBroadcastStatus() {
    this.#transmission?.updateStatus();
  }
}
