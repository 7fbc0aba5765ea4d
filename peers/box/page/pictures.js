/** The last picture of each stream, for a canvas that joins in later. */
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

/** Gives new canvases the picture that is already there, and forgets what nobody shows any more. */
export function refreshPictures() {
  for (const id of pictures.keys()) {
    const canvases = [...canvasesOf(id)];
    const blank = canvases.filter((canvas) => !('painted' in canvas.dataset));
    if (canvases.length === 0) pictures.delete(id);
    else if (blank.length > 0) paint(id, blank);
  }
}

/** A picture as the box sends it: its head tells whose it is and how large. Calls `painted` when it can be seen. */
export function receivePicture(message, painted) {
  const { height, id, width } = JSON.parse(new TextDecoder().decode(message.slice(0, HEAD)));
  pictures.set(id, { data: new Uint8Array(message, HEAD), height, width });
  requestAnimationFrame(() => {
    if (pictures.has(id)) paint(id, canvasesOf(id));
    painted(id);
  });
}
