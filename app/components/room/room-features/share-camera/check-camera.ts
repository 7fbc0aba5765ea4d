import type RouteRoom from '../../route-room/index.ts';

/** Browsers name the cameras only after the user has allowed their use, and ask for that on first use. */
async function askForCamera({ logger, mediaDevices, platform }: RouteRoom) {
  const { prefersBackCamera } = platform;
  const video = prefersBackCamera ? { facingMode: 'environment' } : true;
  let opened: string | undefined;
  try {
    const stream = await navigator.mediaDevices.getUserMedia({ video });
    opened = stream.getVideoTracks()[0]?.getSettings().deviceId;
    stream.getTracks().forEach((track) => track.stop());
  } catch (error) {
    logger.warn('camera access denied', { error });
  }
  await mediaDevices.updateVideoInputDevices();
  await mediaDevices.checkCameraAccess();
  if (!prefersBackCamera) return;
  // No name tells in every language which camera is on the back, so take the one that has just been opened.
  const back = mediaDevices.cameras.find(({ deviceId }) => deviceId === opened);
  if (back) mediaDevices.preferredCamera = back;
}

/** Whether a camera can be shared. If not, the user is told why. */
export async function checkCamera(screen: RouteRoom) {
  const { logger, mediaDevices, platform, socket, storage } = screen;
  storage.markFeatureSeen('share_camera');
  if (!platform.hasPermissionsToCamera) {
    socket.showShareScreenPermissionsModal = true;
    return false;
  }
  if (mediaDevices.handleBadCameraOrientation(false)) return false;
  await askForCamera(screen);
  const { availableCameras, cameraAccessGranted } = mediaDevices;
  logger.info('camera access: ', { accessGranted: cameraAccessGranted, cameras: availableCameras.length });
  if (cameraAccessGranted && availableCameras.length > 0) return true;
  screen.showCameraAccessModal = true;
  return false;
}
