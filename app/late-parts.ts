import filmWorker from './services/platform/host/browser/film-worker.ts?worker&url';
import pdfWorker from 'pdfjs-dist/legacy/build/pdf.worker.min.mjs?worker&url';

/**
 * Downloads the script of a worker into the browser's cache. The browser loads it from there when the worker starts.
 */
const keep = (address: string) => async () => void (await (await fetch(address)).arrayBuffer());

/** What a room and an alarm need at once. */
export const urgentParts: (() => Promise<unknown>)[] = [
  () => import('./services/socket/open-socket.ts'),
  () => import('./services/socket/relay.ts'),
  () => import('./components/alerts/emergency-button/popups/index.gts'),
];

/**
 * Parts that a lesson may need besides its screens. The client loads them in advance, so that a lesson can go on when the
 * server gets a new build in the middle of it.
 */
const parts: (() => Promise<unknown>)[] = [
  () => import('./services/broadcast/transmission.ts'),
  () => import('./services/socket/video-announcement.ts'),

  () => import('./components/settings/settings-dialog/desktop/index.gts'),
  () => import('./components/settings/settings-dialog/mobile/index.gts'),
  () => import('./components/accounts/guest-dialog/index.gts'),
  () => import('./services/platform/links/index.ts'),
  () => import('./services/cloud/uploads.ts'),
  () => import('./services/platform/saved-users.ts'),

  () => import('./lib/whiteboard/sheet/index.ts'),
  () => import('./services/play-content/adding.ts'),
  () => import('./services/socket/display-video.ts'),
  () => import('./services/stream/films.ts'),
  () => import('./services/play-content/conversion.ts'),
  () => import('./services/play-content/cloud-items.ts'),
  () => import('./lib/pdf/index.ts'),
  keep(pdfWorker),
  () => import('./services/play-content/pdf-media.ts'),

  () => import('chart.js/auto'),
  () => import('./components/students/student-feedback-results/results/gallery.ts'),
  () => import('./services/stream/question-pause.ts'),
  () => import('./services/platform/screenshots.ts'),

  () => import('mediasoup-client'),
  () => import('./components/sharing/webrtc-bridge/local-video.ts'),
  () => import('./components/sharing/webrtc-bridge/stats.ts'),
  () => import('@noble/hashes/legacy.js'),
  () => import('@noble/hashes/sha2.js'),
  () => import('./services/platform/host/browser/film-worker.ts?worker'),
  keep(filmWorker),
];

export default parts;
