import { captureCamera } from '../../../sharing/webrtc-bridge/capture.ts';
import type RouteRoom from '../../route-room/index.ts';

/**
 * Asks the user to allow the camera. Browsers tell the names of the cameras only after that. Resolves with false if no
 * camera has opened.
 */
async function askForCamera({ logger, mediaDevices, platform, storage }: RouteRoom) {
  const { prefersBackCamera } = platform;
  const video = prefersBackCamera ? { facingMode: 'environment' } : true;
  let isOpened = false;
  let opened: string | undefined;
  try {
    const stream = await navigator.mediaDevices.getUserMedia({ video });
    isOpened = true;
    opened = stream.getVideoTracks()[0]?.getSettings().deviceId;
    stream.getTracks().forEach((track) => track.stop());
  } catch (error) {
    logger.warn('camera access denied', { error });
  }
  await mediaDevices.updateVideoInputDevices();
  await mediaDevices.checkCameraAccess();
  const isChosen = mediaDevices.preferredCamera?.deviceId === storage.preferredCameraDeviceId;
  // The browser was asked for a camera on the device's back. Take the one that it has opened, unless the user has chosen
  // another one.
  if (prefersBackCamera && !isChosen) mediaDevices.use(opened);
  return isOpened;
}

/** Browsers have tried only one camera. If another program holds all of them, this tells the user. */
async function opensAny(screen: RouteRoom) {
  try {
    const capture = await captureCamera(screen, undefined, () => true);
    capture.getTracks().forEach((track) => track.stop());
    return true;
  } catch {
    return false;
  }
}

/** Returns whether the user can share a camera. If not, the client tells the user why. */
export async function checkCamera(screen: RouteRoom) {
  const { logger, mediaDevices, platform, socket, storage } = screen;
  storage.markFeatureSeen('share_camera');
  if (!platform.hasPermissionsToCamera) {
    socket.showShareScreenPermissionsModal = true;
    return false;
  }
  if (mediaDevices.handleBadCameraOrientation(false)) return false;
  // A camera that another program had in use may be free again, so this share tries all of them.
  mediaDevices.defunctCameras = [];
  const isOpened = await askForCamera(screen);
  const { availableCameras, cameraAccessGranted } = mediaDevices;
  logger.info('camera access: ', { accessGranted: cameraAccessGranted, cameras: availableCameras.length });
  if (cameraAccessGranted && availableCameras.length > 0) return isOpened || opensAny(screen);
  screen.showCameraAccessModal = true;
  return false;
}
