import { service } from '@ember/service';
import { tracked } from '@glimmer/tracking';
import { createTypedEvented } from '../../lib/bases/typed-events.ts';
import { loadPart } from '../../lib/util/loadPart.ts';
import type PlatformService from '../platform/index.ts';
import type SocketService from '../socket/index.ts';
import { statusOf, type BoxBroadcastState, type BroadcastStatus, type DestinationBox } from './boxes.ts';
import type Transmission from './transmission.ts';

/** In ms. How long a box may take to answer, and then to get its player ready. */
export const BOX_CONNECTION_TIMEOUT_MS = 10_000;
export const BOX_START_TIMEOUT_MS = 10_000;

interface Events {
  /** Half of the boxes play the announcement. */
  broadcastStatusReady: [];
  /** More than half of them can't. Read `broadcastStatus` at once: it is gone a moment later. */
  broadcastStatusFailed: [];
  /** Somebody has ended the announcement on more than half of them. */
  broadcastStatusStopped: [];
}

export interface BroadcastOptions {
  audioStream: MediaStream;
  videoStream: MediaStream;
  destinationBoxes: DestinationBox[];
  liveBroadcastGroupId: string;
  liveBroadcastId: string;
  /** The id of this run of the announcement. */
  liveBroadcastSessionId: string;
  targetFrameRate: number;
  /** In bits per second. */
  targetQualityBitrate: number;
  userId: string;
  userName: string;
}

/** Sends one live announcement at a time to the boxes of a group, through the media server of the desktop shell. */
export default class BroadcastService extends createTypedEvented<Events>() {
  @service declare platform: PlatformService;
  @service declare socket: SocketService;

  /** Null while no announcement runs. */
  @tracked broadcastStatus: BroadcastStatus | null = null;
  boxesStates: BoxBroadcastState[] = [];

  #transmission?: Transmission;
  /** Another one with each start and each stop, which can come while the start still loads its part. */
  #order = {};

  get isRunning() {
    return this.#transmission !== undefined;
  }

  /** Resolves when the way to the media server is being opened. From then on, the events tell how it goes. */
  async startLiveBroadcast(options: BroadcastOptions) {
    this.logger.info('startLiveBroadcast', { boxes: options.destinationBoxes });
    if (this.isRunning) throw new Error('cannot start, announcement not cleaned up');
    const order = (this.#order = {});
    const { default: Transmission } = await loadPart(() => import('./transmission.ts'));
    if (order === this.#order) this.#transmission = new Transmission(this, options);
  }

  async stopLiveBroadcast() {
    this.#order = {};
    const transmission = this.#transmission;
    if (!transmission) return;
    this.#transmission = undefined;
    transmission.end();
    this.boxesStates = [];
    this.broadcastStatus = null;
    try {
      await this.platform.mediaServer?.stop();
    } catch (error) {
      this.logger.warn('the media server did not stop', { error });
    }
  }

  /** Sends the sound of another microphone from now on. */
  async switchBroadcastAudioTrack(stream: MediaStream) {
    await this.#transmission?.switchAudio(stream);
  }

  updateBroadcastStatus() {
    this.broadcastStatus = statusOf(this.boxesStates);
  }
}
