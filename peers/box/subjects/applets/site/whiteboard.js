/*
 * Draws lines with the pointer and shares them with the applet's pages on other devices. Each
 * movement becomes a short segment, which is drawn here and sent to the others, where the same
 * `draw` repeats it. Clearing stays on this page, and a page that opens later gets no earlier
 * segments.
 */
import { ask, listen } from './link.js';

const SCREENSHOT = 'annotation-screenshot';

const canvas = document.querySelector('canvas');
const pen = canvas.getContext('2d');
const say = (text) => (document.querySelector('output').textContent = text);

/**
 * Paints white instead of erasing, because JPEG has no transparency and empty places would be
 * saved as black.
 */
function clear() {
  pen.fillStyle = '#fff';
  pen.fillRect(0, 0, canvas.width, canvas.height);
}

function draw({ from, to }) {
  pen.lineWidth = 4;
  pen.lineCap = 'round';
  pen.strokeStyle = '#26074f';
  pen.beginPath();
  pen.moveTo(...from);
  pen.lineTo(...to);
  pen.stroke();
}

/**
 * Opens the picture of a display that the user wants to draw on. It is removed from the storage, so that it doesn't
 * come back next time.
 */
async function openScreenshot(key) {
  const { response } = await ask('get-client-storage', { key });
  const picture = response?.payload.value;
  if (!picture) return;
  const bitmap = await createImageBitmap(picture);
  // The smaller ratio keeps the whole picture visible: 2000×1000 on a canvas of 1000×1000 gives
  // 0.5, so it fills the upper half.
  const scale = Math.min(canvas.width / bitmap.width, canvas.height / bitmap.height);
  clear();
  pen.drawImage(bitmap, 0, 0, bitmap.width * scale, bitmap.height * scale);
  say('Draw on the picture');
  void ask('set-client-storage', { key, value: null });
}

let last = null;
/**
 * Converts from the size on the page to canvas pixels: with 1000 pixels shown 500 wide, an offset
 * of 100 becomes 200.
 */
const place = ({ offsetX, offsetY }) => [
  (offsetX / canvas.clientWidth) * canvas.width,
  (offsetY / canvas.clientHeight) * canvas.height,
];
canvas.onpointerdown = (event) => {
  last = place(event);
  // Keeps events coming when the pointer leaves the canvas, so that its release still ends the
  // line.
  canvas.setPointerCapture(event.pointerId);
};
canvas.onpointermove = (event) => {
  if (!last) return;
  const line = { from: last, to: place(event) };
  last = line.to;
  draw(line);
  void ask('applet', line);
};
canvas.onpointerup = () => (last = null);

document.getElementById('clear').onclick = clear;
document.getElementById('save').onclick = async () => {
  const { success } = await ask('download-image', { dataUrl: canvas.toDataURL('image/jpeg') });
  say(success ? 'Saved' : 'Not saved');
};
for (const button of document.querySelectorAll('[data-destination]')) {
  button.onclick = async () => {
    const { destination } = button.dataset;
    const { response } = await ask('export-to-cloud', { dataUrl: canvas.toDataURL('image/jpeg'), destination });
    say(response.payload.message || 'Not saved');
  };
}

listen(({ payload, type }) => {
  if (type !== 'applet') return;
  if (payload.type === 'set-annotation-background') void openScreenshot(payload.storageKey);
  else if (payload.from) draw(payload);
});
clear();
void ask('ready');
void openScreenshot(SCREENSHOT);
