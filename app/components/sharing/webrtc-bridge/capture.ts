import { Heights, Widths } from '../../../lib/enums/index.ts';
import { capResolution } from '../../../lib/util/capResolution.ts';
import type WebrtcBridge from './index.gts';

const AUDIO = { channelCount: 2, echoCancellation: false, noiseSuppression: false, sampleRate: 48_000 };

/** The errors with which browsers refuse to open their picker because the last click is too long ago. */
const NEEDS_CLICK = ['InvalidAccessError', 'InvalidStateError'];
/** Nobody closes the browser's picker so soon. The device's administrator forbids captures then. */
const FORBIDDEN_MS = 200;

/**
 * Whether the user has closed the browser's picker. They need no notice of that. Chromium raises the same error when
 * macOS doesn't let the browser record the screen, but says so in the message.
 */
export const isDeclined = (error: unknown) =>
  error instanceof DOMException && error.name === 'NotAllowedError' && !error.message.includes('by system');

/**
 * Whether the user has asked for the computer's sound in the browser's picker, but the computer has no loudspeaker.
 * Chromium then captures no picture either.
 */
const lacksSound = (error: unknown) =>
  error instanceof DOMException && error.name === 'NotReadableError' && error.message.includes('audio');

const needsClick = (error: unknown) =>
  lacksSound(error) || (error instanceof DOMException && NEEDS_CLICK.includes(error.name));

async function openPicker(options: DisplayMediaStreamOptions) {
  // Don't measure the time instead: a slow computer may handle the refusal late. This timer then fires late, too.
  let canBeClosed = false;
  const timer = setTimeout(() => (canBeClosed = true), FORBIDDEN_MS);
  try {
    return await navigator.mediaDevices.getDisplayMedia(options);
  } catch (error) {
    if (!isDeclined(error) || canBeClosed) throw error;
    throw new Error('captures are forbidden', { cause: error });
  } finally {
    clearTimeout(timer);
  }
}

/**
 * Captures a screen, a window or a tab, with its sound if possible. The browser asks the user which one, unless the
 * client has already settled that.
 */
export async function captureScreen(
  { logger, platform, session, stream }: Pick<WebrtcBridge, 'logger' | 'platform' | 'session' | 'stream'>,
  sourceId: string | null,
) {
  const { picked, targetFrameRate, targetHeight, targetWidth } = stream;
  stream.picked = null;
  const size = { frameRate: { max: targetFrameRate }, height: { max: targetHeight }, width: { max: targetWidth } };
  if (picked?.active && sourceId === null) {
    // The box has said only now how large and how fast the picture may be.
    await picked.getVideoTracks()[0]?.applyConstraints(size);
    return picked;
  }
  const prepared = await platform.host.capture?.prepare(sourceId);
  let hasSound = prepared?.hasSound ?? sourceId === null;
  const whole = platform.host.capture ? 'monitor' : session.read('config')?.webrtc_display_surface;
  const openSound = sourceId === null ? platform.host.capture?.openSound : undefined;
  const capture = async () => {
    const picture = await openPicker({
      audio: hasSound && AUDIO,
      ...(sourceId !== null && { monitorTypeSurfaces: 'exclude' }),
      video: {
        displaySurface: sourceId === null ? whole : 'window',
        ...size,
      },
    });
    const sound = await openSound?.(AUDIO).catch((error: unknown) => {
      logger.warn('the sound is not shared', { error });
    });
    if (sound) picture.addTrack(sound);
    return picture;
  };
  const captureAgain = (error: unknown): Promise<MediaStream> => {
    // Before the share has begun, nobody would see the button.
    if (!stream.streamer || !needsClick(error)) throw error;
    if (lacksSound(error)) hasSound = false;
    // Browsers let a page capture the screen only soon after a click. A student who has clicked on Request Control may
    // get control minutes later, so ask for another click.
    return stream.afterClick(capture).catch(captureAgain);
  };
  try {
    return await capture().catch(captureAgain);
  } finally {
    prepared?.end?.();
  }
}

/**
 * Opens the browser's picker before the box is asked for a share, because the box then ends what the display shows.
 * Resolves with false if the user has closed the picker.
 */
export async function pickScreen(place: Pick<WebrtcBridge, 'applet' | 'logger' | 'platform' | 'session' | 'stream'>) {
  const { applet, platform, stream } = place;
  const isTakenOver = applet.currentRunning?.enable_screen_share_intercept;
  if (platform.wrapper !== 'browser' || stream.streamer || isTakenOver) return true;
  try {
    stream.picked = await captureScreen(place, null);
  } catch (error) {
    if (isDeclined(error)) return false;
    // The share itself asks for another click.
    if (!needsClick(error)) throw error;
  }
  return true;
}

/**
 * Captures the camera `named`. Without a name, captures the preferred camera, or the next one if that fails. Another one
 * than the named camera could show what the user never wanted to share.
 */
export async function captureCamera(
  bridge: Pick<WebrtcBridge, 'logger' | 'mediaDevices' | 'notifications' | 'platform' | 'stream' | 't'>,
  named: MediaDeviceInfo | undefined,
  isCurrent: () => boolean,
): Promise<MediaStream> {
  const { logger, mediaDevices, notifications, platform, stream } = bridge;
  // The client may open another screen right after this notice about the camera. Keep the notice visible there.
  const tell = (text: string) => notifications.show('video-off', text, [], { persistAfterTransition: true });
  const camera = named ?? mediaDevices.preferredCamera;
  logger.info('starting camera stream', { camera });
  try {
    if (!camera) throw new Error('there is no camera');
    const capture = await navigator.mediaDevices.getUserMedia({
      video: {
        ...(!platform.turnsCameras && { aspectRatio: { ideal: 16 / 9 } }),
        deviceId: { exact: camera.deviceId },
        frameRate: { max: stream.targetFrameRate },
        height: { ideal: stream.targetHeight },
        width: { ideal: platform.turnsCameras ? stream.targetHeight : stream.targetWidth },
      },
    });
    if (named && isCurrent()) mediaDevices.use(named.deviceId);
    return capture;
  } catch (error) {
    logger.info('error fetching stream from camera', { camera, error });
    if (!isCurrent()) throw error;
    if (!camera || named || !mediaDevices.markCameraDefunct(camera)) {
      tell(bridge.t('webrtc_bridge.no_available_camera'));
      throw new Error('unable to access the stream of any available camera');
    }
    tell(bridge.t('webrtc_bridge.camera_stream_not_available'));
    return captureCamera(bridge, undefined, isCurrent);
  }
}

/**
 * Reduces the picture of a window or a tab to the allowed resolution. Also stores whether the user has chosen a screen,
 * a window or a tab, so that the browser can offer the same kind first for the next share.
 */
export async function fitCapture({ platform, session, stream }: WebrtcBridge, capture: MediaStream) {
  let resolution = stream.resolution ?? null;
  for (const track of capture.getVideoTracks()) {
    const { displaySurface } = track.getSettings();
    if (!displaySurface) continue;
    if (displaySurface !== session.read('config')?.webrtc_display_surface) {
      platform.setConfig('webrtc_display_surface', displaySurface);
    }
    if (displaySurface === 'monitor' || !resolution) continue;
    const limit = platform.getStreamResolutionLimit(stream.streamingMethod, 'unsupported')?.resolution;
    const allowed = capResolution(resolution, limit);
    if (allowed === resolution) continue;
    resolution = allowed;
    await track.applyConstraints({ height: Heights[allowed], width: Widths[allowed] });
  }
  return resolution;
}
