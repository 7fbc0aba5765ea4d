interface Size {
  width: number;
  height: number;
}

/** Returns the largest size with the picture's proportions that fits into the target, in whole pixels. */
export function resizeToTarget(width: number, height: number, targetWidth: number, targetHeight: number): Size {
  return width / height > targetWidth / targetHeight
    ? { width: targetWidth, height: Math.round((height * targetWidth) / width) }
    : { width: Math.round((width * targetHeight) / height), height: targetHeight };
}

/**
 * Returns a canvas of the target's size with the picture in its middle. The free space around the picture turns black
 * in a JPEG.
 */
export function letterbox(picture: CanvasImageSource, { width, height }: Size, target: Size) {
  const canvas = document.createElement('canvas');
  canvas.width = target.width;
  canvas.height = target.height;
  const context = canvas.getContext('2d');
  if (!context) throw new Error('null canvasContext');
  const fitted = resizeToTarget(width, height, target.width, target.height);
  const [left, top] = [(target.width - fitted.width) / 2, (target.height - fitted.height) / 2];
  // Most pictures with a transparent background show dark lines, which nobody would see on black.
  context.fillStyle = 'white';
  // Fill only whole pixels, or a dark photo would get a grey edge.
  const [x, y] = [Math.ceil(left), Math.ceil(top)];
  context.fillRect(x, y, Math.floor(left + fitted.width) - x, Math.floor(top + fitted.height) - y);
  context.drawImage(picture, left, top, fitted.width, fitted.height);
  return canvas;
}
