import type PlatformService from '../../services/platform/index.ts';
import type { OpaqueFile } from '../../services/platform/index.ts';
import { blobToDataUrl } from '../util/blobToDataUrl.ts';
import { jpegOf } from '../util/jpegOf.ts';

const FRAMES = 5;
const HEIGHT = 360;
const QUALITY = 0.5;
/** A shorter data URL holds no useful preview. */
const LEAST_LENGTH = 1000;

/**
 * Starts something with `cause`, and waits for the video's next event with this name. Rejects when the video can't be
 * played.
 */
const eventOf = (video: HTMLVideoElement, name: string, cause: () => void) =>
  new Promise<void>((resolve, reject) => {
    const signal = { once: true };
    video.addEventListener(name, () => resolve(), signal);
    video.addEventListener('error', () => reject(new Error(video.error?.message ?? 'no video')), signal);
    cause();
  });

async function drawFrame(video: HTMLVideoElement) {
  const canvas = document.createElement('canvas');
  canvas.height = HEIGHT;
  canvas.width = (HEIGHT * video.videoWidth) / video.videoHeight;
  canvas.getContext('2d')?.drawImage(video, 0, 0, canvas.width, canvas.height);
  return jpegOf(canvas, QUALITY);
}

/**
 * Returns one of five random frames of the video: the one with the largest JPEG, because it shows the most. Returns
 * null if it finds no useful frame.
 */
export async function previewOf(file: OpaqueFile, platform: PlatformService, onDuration: (seconds: number) => void) {
  const address = await platform.getFileSrc(file);
  const video = document.createElement('video');
  Object.assign(video, { muted: true, playsInline: true, preload: 'metadata' });
  try {
    await eventOf(video, 'loadedmetadata', () => (video.src = address));
    onDuration(video.duration);
    if (!video.videoWidth || !Number.isFinite(video.duration)) return null;
    let best = new Blob();
    for (let frame = 0; frame < FRAMES; frame++) {
      await eventOf(video, 'seeked', () => (video.currentTime = Math.random() * video.duration));
      const picture = await drawFrame(video);
      if (picture.size > best.size) best = picture;
    }
    const text = await blobToDataUrl(best);
    return text.length > LEAST_LENGTH ? text : null;
  } finally {
    // Take the file away from the video element: otherwise the browser would keep the file open.
    video.pause();
    video.removeAttribute('src');
    video.load();
    if (address.startsWith('blob:')) URL.revokeObjectURL(address);
  }
}
