/**
 * The browser can read the file for this time. It may first ask the user where to save the file, and reads the file
 * only after the answer.
 */
const KEPT_FOR_MS = 60_000;

export function offerDownload(fileName: string, blob: Blob) {
  const link = document.createElement('a');
  link.download = fileName;
  link.href = URL.createObjectURL(blob);
  link.click();
  setTimeout(() => URL.revokeObjectURL(link.href), KEPT_FOR_MS);
}
