/**
 * Returns the canvas's picture as a JPEG. Unlike `toDataURL`, this doesn't freeze the page while it compresses the
 * picture.
 */
export async function jpegOf(canvas: HTMLCanvasElement, quality: number) {
  const picture = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/jpeg', quality));
  if (!picture) throw new Error(`no picture of ${canvas.width} × ${canvas.height}`);
  return picture;
}
