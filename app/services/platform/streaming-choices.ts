/*
 * Gathers facts from the services and from the inherited device state, and hands them to the
 * functions of `streaming.ts`, which make the decisions. One private getter builds the facts for
 * the streaming methods, another those for the resolution limits. The stream type needs neither,
 * only the platform and the method that the stream service holds.
 */
import PlatformState from './state.ts';
import {
  availableMethods,
  defaultMethod,
  resolutionLimit,
  resolutionLimits,
  streamTypeOf,
  type LimitSituation,
  type StreamingSituation,
} from './streaming.ts';

/**
 * From this version on, the browser has no Native Client, the part that runs the native streamer of the packaged
 * application.
 */
const ENGINE_WITHOUT_NATIVE_CLIENT = 123;

/** How this device may share. It depends on the room, its box and the organisation, so nothing is cached. */
export default class StreamingChoices extends PlatformState {
  get streamType() {
    return streamTypeOf(this.platform, this.stream.streamingMethod);
  }

  get availableStreamingMethods() {
    return availableMethods(this.streamingSituation);
  }

  get defaultStreamingMethod() {
    return defaultMethod(this.streamingSituation);
  }

  get streamResolutionLimits() {
    return resolutionLimits(this.limitSituation);
  }

  getStreamResolutionLimit(method?: string | null, displaySurface?: string | null) {
    return resolutionLimit(this.limitSituation, method, displaySurface);
  }

  /**
   * With platform `chrome`, version 122 gives false and 123 gives true. Other platforms give false
   * whatever their version is.
   */
  get chromeOSNaclDisabled() {
    return this.platform === 'chrome' && this.osMajor >= ENGINE_WITHOUT_NATIVE_CLIENT;
  }

  /**
   * An empty version counts as 0, so the comparisons treat it as older than each threshold.
   */
  protected get osMajor() {
    return this.osVersion[0] ?? 0;
  }

  /**
   * Without a connection, `boxLacksWebRTC` is false, so a missing feature narrows the choice only
   * once a box is connected. `lacksStreamer` needs an explicit false: a host without `modules`
   * counts as having the program.
   */
  private get streamingSituation(): StreamingSituation {
    const { isConnected, hasWebRTCFeature, room } = this.socket;
    return {
      platform: this.platform,
      osMajor: this.osMajor,
      isChromeOS: this.chromeNativePlatform === 'chrome',
      nativeClientDisabled: this.chromeOSNaclDisabled,
      containerised: room?.containerised ?? false,
      boxLacksWebRTC: isConnected && !hasWebRTCFeature,
      lacksStreamer: this.host.modules?.isInstalled('streamer') === false,
      brimrtc: this.storage.brimrtcEnabled,
      videoConfig: this.session.read('organisation')?.video_config,
      macMethod: this.session.read('config')?.mac_native_streaming,
    };
  }

  private get limitSituation(): LimitSituation {
    const { isConnected, hasHighResStreamingFeature, hasStreamSourceFeature, has1080pWebRTCFeature } = this.socket;
    return {
      platform: this.platform,
      browserNativePlatform: this.browserNativePlatform,
      osMajor: this.osMajor,
      inRoom: isConnected,
      boxTakesHighResolutions: hasHighResStreamingFeature,
      boxTakesSources: hasStreamSourceFeature,
      boxTakes1080pFromBrowsers: has1080pWebRTCFeature,
      chromebook1080p: this.currentUser.enableChrome1080p,
    };
  }
}
