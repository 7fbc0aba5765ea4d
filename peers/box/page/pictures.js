/** The last picture of each stream. A canvas that is added later shows it at once. */
const pictures = new Map();
const COLOURS = { fullRange: false, matrix: 'bt709', primaries: 'bt709', transfer: 'bt709' };
const HEAD = 64;

const canvasesOf = (id) => document.querySelectorAll(`canvas[data-picture="${id}"]`);

function paint(id, canvases) {
  const { data, height, width } = pictures.get(id);
  const options = { codedHeight: height, codedWidth: width, colorSpace: COLOURS, format: 'I420', timestamp: 0 };
  const frame = new VideoFrame(data, options);
  for (const canvas of canvases) {
    if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { height, width });
    canvas.getContext('2d').drawImage(frame, 0, 0);
    canvas.dataset.painted = '';
  }
  frame.close();
}

/** Paints new canvases with the last picture, and drops pictures that have no canvas any more. */
export function refreshPictures() {
  for (const id of pictures.keys()) {
    const canvases = [...canvasesOf(id)];
    const blank = canvases.filter((canvas) => !('painted' in canvas.dataset));
    if (canvases.length === 0) pictures.delete(id);
    else if (blank.length > 0) paint(id, blank);
  }
}

/** Reads a picture from the box: 64 bytes of JSON (`id`, size), then the pixels. Calls `painted` after it is drawn. */
export function receivePicture(message, painted) {
  const { height, id, width } = JSON.parse(new TextDecoder().decode(message.slice(0, HEAD)));
  pictures.set(id, { data: new Uint8Array(message, HEAD), height, width });
  requestAnimationFrame(() => {
    if (pictures.has(id)) paint(id, canvasesOf(id));
    painted(id);
  });
}
