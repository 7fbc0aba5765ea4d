import { resizeToTarget } from '../../../../lib/util/letterbox.ts';

const FULL = { width: 1280, height: 720 };
const DARK = '#282828';
const SIGN = 200;

interface Scene {
  /** The video that fills the picture. With `none`, a sign says that the camera is off. */
  source: 'screen' | 'camera' | 'none';
  muted: boolean;
}

function load(name: string) {
  const image = new Image();
  image.src = `${import.meta.env.BASE_URL}images/${name}.png`;
  return image;
}

const unseenVideo = () => Object.assign(document.createElement('video'), { muted: true });

/** Draws each frame of the picture that the boxes get. The source can change without a new stream to the boxes. */
export default class Picture {
  #camera = unseenVideo();
  #screen = unseenVideo();
  #canvas = document.createElement('canvas');
  #micOff = load('mic_off');
  #videoOff = load('video_off');

  /** Returns a stream that gets a new frame whenever something is drawn. */
  capture() {
    // A canvas can be captured only after its first `getContext`.
    this.#canvas.getContext('2d');
    return this.#canvas.captureStream();
  }

  showCamera = (stream: MediaStream | null) => play(this.#camera, stream);
  showScreen = (stream: MediaStream | null) => play(this.#screen, stream);

  /** Draws a picture on which nothing can be seen. */
  darken() {
    const context = this.#canvas.getContext('2d');
    if (context) fill(context);
  }

  draw({ muted, source }: Scene) {
    const context = this.#canvas.getContext('2d');
    if (!context) return;
    if (source === 'screen') this.#drawScreen(context);
    else if (source === 'camera') this.#drawCamera(context);
    else this.#drawSign(context);
    if (muted) this.#drawBadge(context, source !== 'none');
  }

  /** Draws the screen with its proportions unchanged. The rest of the picture is black. */
  #drawScreen(context: CanvasRenderingContext2D) {
    const screen = this.#screen;
    if (!hasFrame(screen)) return;
    const { height, width } = resizeToTarget(screen.videoWidth, screen.videoHeight, FULL.width, FULL.height);
    Object.assign(context.canvas, FULL);
    context.drawImage(screen, (FULL.width - width) / 2, (FULL.height - height) / 2, width, height);
  }

  #drawCamera(context: CanvasRenderingContext2D) {
    const camera = this.#camera;
    if (!hasFrame(camera)) return;
    Object.assign(context.canvas, { height: camera.videoHeight, width: camera.videoWidth });
    context.drawImage(camera, 0, 0);
  }

  #drawSign(context: CanvasRenderingContext2D) {
    fill(context);
    context.drawImage(this.#videoOff, (FULL.width - SIGN) / 2, (FULL.height - SIGN) / 2, SIGN, SIGN);
  }

  #drawBadge(context: CanvasRenderingContext2D, isOnVideo: boolean) {
    const { height } = context.canvas;
    const size = 0.1 * height;
    const top = height - size - 10;
    context.fillStyle = DARK;
    if (isOnVideo) context.fillRect(5, top - 5, size + 10, size + 10);
    context.drawImage(this.#micOff, 10, top, size, size);
  }
}

function fill(context: CanvasRenderingContext2D) {
  Object.assign(context.canvas, FULL);
  context.fillStyle = DARK;
  context.fillRect(0, 0, FULL.width, FULL.height);
}

const hasFrame = ({ readyState, videoWidth }: HTMLVideoElement) =>
  readyState >= HTMLMediaElement.HAVE_CURRENT_DATA && videoWidth > 0;

function play(video: HTMLVideoElement, stream: MediaStream | null) {
  video.srcObject = stream;
  // A video element outside the page doesn't start by itself. `play` fails if another stream replaces this stream at
  // once, which does no harm.
  if (stream) video.play().catch(() => {});
}
