/** Returns the current picture of a screen or camera capture, as the data URL of a JPEG. */
export async function takeScreenshot(capture: MediaStream) {
  const video = document.createElement('video');
  video.muted = true;
  video.srcObject = new MediaStream(capture.getVideoTracks());
  try {
    await video.play();
    const canvas = document.createElement('canvas');
    canvas.height = video.videoHeight;
    canvas.width = video.videoWidth;
    const context = canvas.getContext('2d');
    if (!context) throw new Error('no 2D context');
    context.drawImage(video, 0, 0);
    return canvas.toDataURL('image/jpeg');
  } finally {
    video.srcObject = null;
  }
}
