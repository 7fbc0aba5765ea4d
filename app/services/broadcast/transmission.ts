import { sleep } from '../../lib/util/sleep.ts';
import {
  areMost,
  isDown,
  noteEnd,
  noteStart,
  stateOf,
  statusOf,
  type BoxAnnouncementHandle,
  type BoxBroadcastState,
  type EndReason,
} from './boxes.ts';
import { BOX_CONNECTION_TIMEOUT_MS, type BroadcastOptions } from './index.ts';
import type BroadcastService from './index.ts';
import MediaLink, { type Producers } from './media-link.ts';
import OlderBox from './older-box.ts';

/**
 * After each pause of this length, the client starts the boxes that don't play the announcement. The pause is a little
 * longer than a box may take to answer.
 */
const CHECK_EVERY_MS = BOX_CONNECTION_TIMEOUT_MS + 100;

/** Runs one announcement, from the connection to the media server until the end. */
export default class Transmission {
  #link: MediaLink;
  #ended = false;
  #audio: MediaStream;

  constructor(
    private service: BroadcastService,
    private options: BroadcastOptions,
  ) {
    const { logger } = service;
    this.#audio = options.audioStream;
    this.#link = new MediaLink(logger);
    this.#link.on('connect', () => {
      this.#begin().catch((error: unknown) => {
        logger.warn('transport produce error', { error });
        // If the link to the media server was lost, don't give up: the next connection begins the announcement anew.
        if (!this.#ended && this.#link.isConnected) this.#giveUp('broadcastStatusFailed');
      });
    });
    this.#link.on('disconnect', () => {
      // The connection to the media server is lost. If boxes were already asked to play, end the announcement, because
      // they would wait for a picture that never comes. Otherwise do nothing: as soon as the client is connected again,
      // it begins the announcement anew.
      if (this.#ended || this.#states.length === 0) return;
      logger.warn('the media server is gone');
      this.#giveUp('broadcastStatusFailed');
    });
  }

  end() {
    this.#ended = true;
    for (const { announcement } of this.#states) announcement?.stop();
    this.#link.close();
  }

  async switchAudio(stream: MediaStream) {
    const [track] = stream.getAudioTracks();
    if (!track) return;
    for (const old of this.#audio.getTracks()) old.stop();
    this.#audio = stream;
    await this.#link.replaceAudio(track);
  }

  get #states() {
    return this.service.boxesStates;
  }

  async #begin() {
    const { destinationBoxes, targetFrameRate: frameRate, targetQualityBitrate: bitrate, videoStream } = this.options;
    const [video] = videoStream.getVideoTracks();
    const [audio] = this.#audio.getAudioTracks();
    if (!video || !audio) throw new Error('there is no picture or no sound to send');
    const ips = destinationBoxes.flatMap(({ containerised, ip_address }) =>
      containerised || !ip_address ? [] : [ip_address],
    );
    const producers = await this.#link.produce(video, audio, ips, { bitrate, frameRate });
    const { rtpCapabilities } = await this.#link.request('getRtpCapabilities');
    if (this.#ended) return;
    this.service.boxesStates = destinationBoxes.map((box) => {
      const state = stateOf(box);
      state.announcement = box.containerised
        ? this.#newerBox(state, producers, rtpCapabilities)
        : this.#olderBox(state, producers);
      return state;
    });
    this.updateStatus();
    while (await this.#lookAfterBoxes()) await sleep(CHECK_EVERY_MS);
  }

  #olderBox(state: BoxBroadcastState, producers: Producers) {
    return new OlderBox(state.box, this.#link, producers, this.options, {
      started: () => this.#noteStart(state),
      ended: (reason) => this.#noteEnd(state, reason),
    });
  }

  #newerBox(
    state: BoxBroadcastState,
    producers: Producers,
    rtpCapabilities: Parameters<BroadcastService['socket']['announcementsVideo']>[4],
  ): BoxAnnouncementHandle {
    const { liveBroadcastGroupId, liveBroadcastId, liveBroadcastSessionId } = this.options;
    const consume = async (producerId: string, transportId: string, boxCapabilities: unknown) => {
      const request = { producerId, rtpCapabilities: boxCapabilities, transportId };
      const consumer = await this.#link.request('createConsumer', request);
      return {
        consumerId: consumer.id,
        consumerKind: consumer.kind,
        consumerRtpParameters: consumer.rtpParameters,
        consumerType: consumer.type,
        producerId: consumer.producerId,
        producerPaused: consumer.producerPaused,
      };
    };
    return this.service.socket.announcementsVideo(
      state.box,
      liveBroadcastId,
      liveBroadcastGroupId,
      liveBroadcastSessionId,
      rtpCapabilities,
      async (boxCapabilities) => {
        const { dtlsParameters, iceCandidates, iceParameters, id } = await this.#link.request('createWebRtcTransport');
        return {
          transportId: id,
          transportIceParameters: iceParameters,
          transportIceCandidates: iceCandidates,
          transportDtlsParameters: dtlsParameters,
          videoConsumer: await consume(producers.video, id, boxCapabilities),
          audioConsumer: await consume(producers.audio, id, boxCapabilities),
        };
      },
      async (dtlsParameters, transportId) => {
        await this.#link.request('connectConsumer', { dtlsParameters, transportId });
        this.#noteStart(state);
      },
      (reason) => this.#noteEnd(state, reason),
    );
  }

  /**
   * Starts the boxes that don't play. Returns false when the announcement has ended, or ends now because too few boxes
   * play it.
   */
  async #lookAfterBoxes() {
    if (this.#ended) return false;
    const stopped = this.#states.filter(({ idle_reason }) => idle_reason === 'stop');
    if (areMost(stopped, this.#states)) return this.#giveUp('broadcastStatusStopped');
    await Promise.all(this.#states.filter(isDown).map((state) => this.#start(state)));
    if (this.#ended) return false;
    if (areMost(this.#states.filter(isDown), this.#states)) return this.#giveUp('broadcastStatusFailed');
    return this.#states.length > 0;
  }

  async #start(state: BoxBroadcastState) {
    const { announcement, box } = state;
    try {
      await announcement?.connect();
      state.status = 'starting';
      await announcement?.start();
    } catch (error) {
      this.service.logger.warn('failed to connect/start box', { box: box.id, error });
      // If the box still counts as starting, note a timeout. Otherwise it would never be started again.
      if (!isDown(state)) this.#noteEnd(state, 'timeout');
    }
  }

  #noteStart(state: BoxBroadcastState) {
    if (this.#ended) return;
    const isReady = noteStart(state, this.#states);
    this.updateStatus();
    if (isReady) this.service.trigger('broadcastStatusReady');
  }

  #noteEnd(state: BoxBroadcastState, reason: EndReason) {
    if (this.#ended) return;
    const { logger } = this.service;
    logger.info('a box has ended the announcement', { box: state.box.id, reason });
    if (noteEnd(state, reason)) this.updateStatus();
    else logger.info('idle reason ignored after already failing', { fail: state.fail_reason, reason });
    state.announcement?.stop();
  }

  updateStatus() {
    this.service.broadcastStatus = statusOf(this.#states);
  }

  #giveUp(event: 'broadcastStatusFailed' | 'broadcastStatusStopped') {
    this.service.logger.warn('the announcement ends', { event });
    this.updateStatus();
    this.service.trigger(event);
    void this.service.stopLiveBroadcast();
    return false;
  }
}
