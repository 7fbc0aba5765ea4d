/** What the canvas shows. Unlike `toDataURL`, it doesn't stop the page while it compresses. */
export async function jpegOf(canvas: HTMLCanvasElement, quality: number) {
  const picture = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/jpeg', quality));
  if (!picture) throw new Error(`no picture of ${canvas.width} × ${canvas.height}`);
  return picture;
}
