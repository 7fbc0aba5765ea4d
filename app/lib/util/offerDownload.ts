/**
 * The file's temporary address stays valid for this time, because browsers may read the file only some time after the
 * click.
 */
const KEPT_FOR_MS = 60_000;

export function offerDownload(fileName: string, blob: Blob) {
  const link = document.createElement('a');
  link.download = fileName;
  link.href = URL.createObjectURL(blob);
  link.click();
  setTimeout(() => URL.revokeObjectURL(link.href), KEPT_FOR_MS);
}
