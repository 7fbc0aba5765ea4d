import { dataUrlToBlob } from '../../lib/util/dataUrlToBlob.ts';
import { fetchBlob } from '../../lib/util/fetchBlob.ts';
import { inTime } from '../../lib/util/inTime.ts';
import { isPlainRecord } from '../../lib/util/isPlainRecord.ts';
import { sleep } from '../../lib/util/sleep.ts';
import type SocketService from '../socket/index.ts';
import type { DisplayRecord } from '../socket/index.ts';
import { SCREENSHOT_KEY } from './applet-storage.ts';
import type PlatformService from './index.ts';

export type PostCaptureAction = 'save' | 'annotate';

interface Target {
  display: DisplayRecord | null;
  screen?: number;
  /** All quarters of a split screen are captured together. Only the box can do that. */
  isWholeRoom: boolean;
}

/**
 * The client's window may be hidden while the box takes the picture. After this time, the client gives up, so that its
 * window comes back.
 */
const BOX_TIMEOUT_MS = 15_000;
const FRAME_TIMEOUT_MS = 3000;

const NOTICE_DURATION_MS = 10_000;
const WHITEBOARD = 'home.rooms.room.whiteboard';

function chooseTarget(socket: SocketService, screens: number[]): Target {
  if (socket.isQuadrants && screens.length !== 1 && socket.screenshotAvailable > 1) {
    return { display: socket.myDisplay, isWholeRoom: true };
  }
  const [screen] = screens;
  if (screen !== undefined) return { display: socket.screenDisplay(screen), screen, isWholeRoom: false };
  const display = socket.firstScreenshotAvailable;
  return { display, screen: display?.screens[0], isWholeRoom: false };
}

/**
 * Is true if the display shows this client's own screen, and the client may hide its window to keep it out of a
 * screenshot. While the share is paused, the screen isn't what the class sees.
 */
function isOwnScreen({ socket, storage }: PlatformService, display: DisplayRecord | null) {
  return (
    display !== null &&
    socket.streamSource !== 'camera' &&
    socket.displayIsMyActiveStream(display) &&
    !socket.displayFrozen(display) &&
    socket.hasScreenshotSelfFeature &&
    storage.automaticMinimise
  );
}

async function captureHere(platform: PlatformService, delay: number) {
  // A share that runs keeps its way, whatever the usual one is: a window always goes over WebRTC.
  const isRtc = (platform.stream.streamer?.streamType ?? platform.streamType) === 'webrtc';
  // The page has the picture of a share over WebRTC. Another program sends the others, and the screen is captured anew.
  const picture = isRtc ? null : await platform.host.pictures.captureSharedDisplay(delay);
  if (!isRtc) return picture;
  await sleep(delay);
  platform.logger.info('taking local screenshot on WebRTC');
  const drawn = new Promise<string | null>((resolve) => platform.trigger('getWebRTCScreenshot', resolve));
  const frame = await inTime(drawn, FRAME_TIMEOUT_MS).catch(() => null);
  return frame === null ? null : dataUrlToBlob(frame);
}

async function askBox(socket: SocketService, delay: number, { display, screen }: Target) {
  const answer = socket.getScreenshot(delay, display?.id, screen);
  const { data_uri, secure_url, url } = await inTime(answer, delay + BOX_TIMEOUT_MS);
  const picture = [data_uri, secure_url, url].find((address) => typeof address === 'string');
  return picture ?? null;
}

/**
 * Returns the address of a screenshot, which the client or the box takes, or null after a failure. If the box gives a
 * reason for the failure, the client tells the user.
 */
export async function getScreenshot(
  platform: PlatformService,
  screens: number[] | null | undefined,
  forceRemote: boolean,
) {
  const { cloud, intl, logger, notifications, socket } = platform;
  void cloud.sendEvent('screen_capture');
  const target = chooseTarget(socket, screens ?? []);
  const ownScreen = isOwnScreen(platform, target.display);
  const delay = platform.calculateScreenshotDelay(target.display);
  if (ownScreen) platform.hide();
  try {
    const picture = ownScreen && !forceRemote && !target.isWholeRoom ? await captureHere(platform, delay) : null;
    return picture ? URL.createObjectURL(picture) : await askBox(socket, delay, target);
  } catch (error) {
    logger.warn('no screenshot', { error });
    const reason = isPlainRecord(error) ? error.reason : undefined;
    if (reason === 'private') {
      notifications.showWarning(intl.t('service_platform.screenshot_privacy_error_notification'));
    } else if (reason) {
      notifications.showWarning(intl.t('service_platform.screenshot_not_showing_error_notification'));
    }
    return null;
  } finally {
    if (ownScreen) platform.show();
  }
}

export async function saveScreenshot(platform: PlatformService, url: string) {
  const { host, intl, logger, notifications } = platform;
  try {
    const saved = await host.pictures.saveScreenshot(platform.getScreenshotFileName(), url);
    notifyScreenshotReady(platform, url, saved ? 'saved' : 'taken');
  } catch (error) {
    logger.warn('save screenshot failed', { error });
    notifications.showWarning(intl.t('service_platform.save_screenshot_error_notification'));
  }
}

/** The notice has a button that opens the picture in the whiteboard. */
export function notifyScreenshotReady(platform: PlatformService, url: string, verb: 'saved' | 'taken') {
  const { intl, notifications } = platform;
  const annotate = {
    icon: 'pencil',
    text: intl.t('route_stream_toolbar.annotate_button'),
    onClick: () => openForAnnotation(platform, url),
  };
  const text = intl.t('service_platform.screenshot_verb_notification_icu', { verb });
  notifications.show('screenshot', text, [annotate], { duration: NOTICE_DURATION_MS });
}

interface Annotation {
  returnRoute?: string | null;
  annotatingCamera?: boolean;
}

async function openForAnnotation(platform: PlatformService, url: string, annotation: Annotation = {}) {
  const { applet, router } = platform;
  if (applet.canAnnotate) return handleAnnotateWithApplet(platform, url);
  const backRoute = annotation.returnRoute ?? router.currentRouteName ?? 'home.rooms.room';
  // This address becomes part of the page's address, where a data URL would be too long.
  const address = url.startsWith('data:') ? URL.createObjectURL(await dataUrlToBlob(url)) : url;
  const queryParams = { annotating_camera: annotation.annotatingCamera ?? false };
  router.transitionTo(WHITEBOARD, backRoute, address, { queryParams });
}

export async function handleScreenshot(
  platform: PlatformService,
  postCaptureAction: PostCaptureAction,
  selectedScreens: number[] | null | undefined,
  { forceRemote, ...annotation }: Annotation & { forceRemote: boolean },
) {
  const { annotatingCamera = false } = annotation;
  platform.logger.info('handleScreenshot', { annotatingCamera, forceRemote, postCaptureAction, selectedScreens });
  const { router, socket } = platform;
  const { currentRouteName } = router;
  const { room } = socket;
  const url = await getScreenshot(platform, selectedScreens, forceRemote);
  if (url === null || socket.room !== room) return;
  if (postCaptureAction === 'save') await saveScreenshot(platform, url);
  // The user may have opened another screen while a slow box took the picture. The notice then offers to draw on it.
  else if (router.currentRouteName !== currentRouteName) notifyScreenshotReady(platform, url, 'taken');
  else await openForAnnotation(platform, url, annotation);
}

/** Puts the picture into the storage of the room's whiteboard applet and tells the applet to open it. */
export async function handleAnnotateWithApplet(platform: PlatformService, url: string) {
  const { applet, appletStorage, currentUser, intl, logger, notifications, router, socket } = platform;
  const { whiteboardApplet } = applet;
  const fail = () => notifications.showWarning(intl.t('applet_container.applet_error'));
  if (!whiteboardApplet) {
    const allAppletNames = socket.applets?.map(({ name }) => name);
    logger.error('handleAnnotateWithApplet: whiteboard applet not found', { allAppletNames });
    fail();
    return;
  }
  if (!/^(blob|data|https):/.test(url)) {
    logger.error('handleAnnotateWithApplet: unsupported URL scheme');
    return;
  }
  const { id } = whiteboardApplet;
  const isSameParty = currentUser.watchParty();
  const { room } = socket;
  const { currentRouteName } = router;
  let failure = 'fetch screenshot';
  try {
    const picture = await fetchBlob(url).finally(() => URL.revokeObjectURL(url));
    // The user has signed out meanwhile. Don't store the picture, because the next user could see it.
    if (!isSameParty()) return;
    failure = 'store screenshot';
    await appletStorage.set(id, SCREENSHOT_KEY, picture);
    failure = 'activate applet';
    await applet.activateWhiteboardForAnnotation(SCREENSHOT_KEY);
  } catch (error) {
    logger.error(`handleAnnotateWithApplet: failed to ${failure}`, { error });
    if (failure === 'activate applet') await appletStorage.set(id, SCREENSHOT_KEY, null).catch(() => {});
    if (socket.room === room) fail();
    return;
  }
  // The box may have taken long. If the user has opened another screen meanwhile, leave the user there.
  if (router.currentRouteName === currentRouteName) router.transitionTo('home.rooms.room.applets');
}

/** Returns false when the user cancels. Throws when the picture can't be saved. */
export async function saveCanvas(platform: PlatformService, jpegDataUrl: string) {
  try {
    const { saveImage, saveScreenshot } = platform.host.pictures;
    return await (saveImage ?? saveScreenshot)(platform.getScreenshotFileName(), jpegDataUrl);
  } catch (error) {
    platform.logger.warn('save canvas failed', { error });
    throw error;
  }
}
