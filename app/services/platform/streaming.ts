/*
 * Decides from plain facts which streaming methods a device offers, which one is the default, what
 * the box is told about it and how high the resolution may be. The list and the default come from
 * two separate switches over the platform, so a new rule for a platform may have to go into both.
 * Both results then pass through `possible`. The limits come from a table that is built for the
 * situation, and `resolutionLimit` picks one entry of it. The functions keep no state.
 */
import {
  DefaultVideoConfig,
  StreamTypes,
  StreamingMethod,
  type Resolution,
  type StreamType,
} from '../../lib/enums/index.ts';
import type { ResolutionLimit } from '../current-user/video-config.ts';
import type { VideoConfiguration } from '../session/data.ts';

const { AIRPLAY, BRIMRTC, NATIVE, WEBRTC } = StreamingMethod;

/** The facts that decide about the streaming method. */
export interface StreamingSituation {
  platform: string;
  /**
   * The major version of the operating system. In the application for Chromebooks, this is the major version of the
   * browser.
   */
  osMajor: number;
  /**
   * Is read only for the platform `chrome`, because the packaged application can also run on other
   * systems.
   */
  isChromeOS: boolean;
  nativeClientDisabled: boolean;
  containerised: boolean;
  boxLacksWebRTC: boolean;
  /** The program for native streaming is not installed. */
  lacksStreamer: boolean;
  /** The user has switched on the experimental streaming method "brimrtc". */
  brimrtc: boolean;
  videoConfig?: VideoConfiguration | null;
  /** The streaming method that an earlier version of the client has stored on a Mac. */
  macMethod?: StreamingMethod;
}

type Methods = StreamingMethod[];

/**
 * The platform is part of the key: `ios` reads `ios_native_streaming`. Without a configuration or
 * an entry, the result is undefined and the callers use their own fallback.
 */
const entryOf = ({ platform }: StreamingSituation, config?: VideoConfiguration | null) =>
  config?.[`${platform}_native_streaming`];

/**
 * The order matters, because `availableMethods` keeps it for the settings dialog.
 */
const EVERY: Methods = [NATIVE, WEBRTC, BRIMRTC];
const WEB: Methods = [WEBRTC, BRIMRTC];

/**
 * A forced default shrinks the list to that one method, but a containerised room comes before it.
 * Without a configuration of the organisation, `DefaultVideoConfig` can force a method here, while
 * `standardMethod` doesn't read it.
 */
function methodsOf(situation: StreamingSituation): Methods {
  const { platform, osMajor, isChromeOS, nativeClientDisabled, containerised, boxLacksWebRTC } = situation;
  const entry = entryOf(situation, situation.videoConfig ?? DefaultVideoConfig);
  const standard = entry?.default as StreamingMethod | undefined;
  // Both parts are needed: `force_default` without a default method forces nothing.
  const forced = entry?.force_default && standard ? [standard] : undefined;
  if (containerised) return WEB;
  switch (platform) {
    case 'mac':
      // Only a forced WebRTC gives way to native streaming when the box can't receive it. A forced
      // AirPlay stays.
      if (forced) return boxLacksWebRTC && standard === WEBRTC ? [NATIVE] : forced;
      return boxLacksWebRTC ? [AIRPLAY, NATIVE] : [AIRPLAY, ...EVERY];
    case 'windows':
    case 'linux':
      return boxLacksWebRTC ? [NATIVE] : (forced ?? EVERY);
    case 'ios':
      // Version 15 offers only AirPlay even if another method is forced. From 16 on, a forced
      // method counts.
      return osMajor < 16 || boxLacksWebRTC ? [AIRPLAY] : (forced ?? [AIRPLAY, WEBRTC, BRIMRTC]);
    case 'browser':
      return WEB;
    case 'chrome':
      if (boxLacksWebRTC) return [NATIVE];
      if (nativeClientDisabled) return WEB;
      return forced ?? (isChromeOS ? EVERY : WEB);
    case 'android':
      return forced ?? EVERY;
    default:
      return EVERY;
  }
}

/**
 * Replaces native streaming by WebRTC if the program for native streaming is missing, unless the box can't receive
 * WebRTC.
 */
function possible(method: StreamingMethod, { boxLacksWebRTC, lacksStreamer }: StreamingSituation) {
  return method === NATIVE && lacksStreamer && !boxLacksWebRTC ? WEBRTC : method;
}

/** Lists the methods in the order of the settings dialog. */
export function availableMethods(situation: StreamingSituation) {
  // The replacement must come before the duplicates are removed. If the native program is missing,
  // native, WebRTC, brimrtc becomes WebRTC, WebRTC, brimrtc, and the set leaves WebRTC, brimrtc.
  // The filter then drops brimrtc unless the user has switched it on.
  const methods = methodsOf(situation).map((method) => possible(method, situation));
  return [...new Set(methods)].filter((method) => method !== BRIMRTC || situation.brimrtc);
}

export const defaultMethod = (situation: StreamingSituation) => possible(standardMethod(situation), situation);

/**
 * The organisation's default counts here even without `force_default`, since the user can still
 * pick another method from the list.
 */
function standardMethod(situation: StreamingSituation): StreamingMethod {
  const { platform, osMajor, isChromeOS, nativeClientDisabled, containerised, boxLacksWebRTC, macMethod } = situation;
  const standard = entryOf(situation, situation.videoConfig)?.default as StreamingMethod | undefined;
  if (containerised) return WEBRTC;
  switch (platform) {
    case 'mac':
      // The organisation's default comes before the stored method, and AirPlay is used if both are
      // absent.
      return boxLacksWebRTC && standard === WEBRTC ? NATIVE : (standard ?? macMethod ?? AIRPLAY);
    case 'windows':
    case 'linux':
    case 'android':
      return boxLacksWebRTC ? NATIVE : (standard ?? NATIVE);
    case 'ios':
      return boxLacksWebRTC || osMajor < 16 ? AIRPLAY : (standard ?? AIRPLAY);
    case 'browser':
      return WEBRTC;
    case 'chrome':
      if (!isChromeOS || nativeClientDisabled) return WEBRTC;
      return boxLacksWebRTC ? NATIVE : (standard ?? NATIVE);
    default:
      return NATIVE;
  }
}

/** Returns the name, such as "airplay", by which the client tells the box how it sends its shares. */
export function streamTypeOf(platform: string, method: StreamingMethod): StreamType {
  if (method === BRIMRTC) return StreamTypes.BRIMRTC;
  if (method === WEBRTC) return StreamTypes.WEBRTC;
  // Past the two checks above, the platform decides. On iOS and in a browser, the name no longer
  // depends on the method.
  switch (platform) {
    case 'mac':
      return method === NATIVE ? StreamTypes.OPUS_SPLIT : StreamTypes.AIRPLAY;
    case 'chrome':
      return method === NATIVE ? StreamTypes.VP8_OPUS_SPLIT : StreamTypes.WEBRTC;
    case 'ios':
      return StreamTypes.AIRPLAY;
    case 'browser':
      return StreamTypes.WEBRTC;
    default:
      return StreamTypes.OPUS_SPLIT;
  }
}

/** The facts about the box, the organisation and this device that decide about the highest resolution. */
export interface LimitSituation {
  platform: string;
  browserNativePlatform: string;
  osMajor: number;
  inRoom: boolean;
  boxTakesHighResolutions: boolean;
  boxTakesSources: boolean;
  boxTakes1080pFromBrowsers: boolean;
  chromebook1080p: boolean;
}

/**
 * A plain resolution holds for all methods. A nested record gives one for each method and may
 * leave some out.
 */
type Limits = Record<string, Resolution | Partial<Record<StreamingMethod, Resolution>> | undefined>;

/**
 * The `browser` table mixes two kinds of keys: `browser`, `unsupported` and `window` are matched
 * with the display surface, the others with the system. In `others`, the keys are platforms.
 */
export function resolutionLimits(situation: LimitSituation): { browser: Limits; others: Limits } {
  const { platform, osMajor, inRoom, boxTakesHighResolutions, boxTakesSources, chromebook1080p } = situation;
  // Outside a room no box sets a bound, so the limit is 2160. In a room, a box without the
  // high-resolution feature lowers it to 1080.
  const top = !inRoom || boxTakesHighResolutions ? '2160' : '1080';
  // A box that doesn't take sources gets 720 for these surfaces, even where `top` is 2160.
  const surface = boxTakesSources ? top : '720';
  return {
    browser: {
      browser: surface,
      unsupported: surface,
      window: surface,
      android: '1080',
      chrome: chromebook1080p ? '1080' : '720',
      ios: '1080',
      linux: top,
      mac: top,
      windows: top,
    },
    others: {
      android: top,
      chrome: chromebook1080p ? top : '720',
      ios: { airplay: '1080', webrtc: platform === 'ios' && osMajor >= 19 ? top : '720' },
      linux: top,
      mac: { airplay: '1080', native: top, webrtc: top },
      windows: top,
    },
  };
}

/**
 * `unconditional` is true if the limit holds whatever the method is, and false if it was looked up
 * by method. The result is null if nothing matches, such as on a Mac without a given method.
 */
export function resolutionLimit(
  situation: LimitSituation,
  method?: string | null,
  displaySurface?: string | null,
): ResolutionLimit | null {
  const { browser, others } = resolutionLimits(situation);
  const { platform, browserNativePlatform, inRoom, boxTakes1080pFromBrowsers } = situation;
  const always = (resolution: unknown) => ({ resolution: resolution as Resolution, unconditional: true });
  if (platform === 'browser') {
    // This bound comes before the table, so it holds for each surface and system.
    if (inRoom && !boxTakes1080pFromBrowsers) return always('720');
    // The surface goes before the system. A shared window on a Mac gets the limit of `window`,
    // while `monitor` has no entry and gets the limit of `mac`.
    const limit = browser[displaySurface ?? ''] ?? browser[browserNativePlatform];
    return limit ? always(limit) : null;
  }
  const limit = others[platform];
  if (typeof limit === 'string') return always(limit);
  // A method without an entry, such as native on iOS, gives no limit.
  const byMethod = method ? limit?.[method as StreamingMethod] : undefined;
  return byMethod ? { resolution: byMethod, unconditional: false } : null;
}
