export async function blobToArrayBuffer(blob: Blob) {
  return new Promise<ArrayBuffer>((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => {
      if (reader.result instanceof ArrayBuffer) resolve(reader.result);
      // eslint-disable-next-line @typescript-eslint/prefer-promise-reject-errors -- callers know it as a text
      else reject('failed to get array buffer from blob');
    };
    reader.onerror = reject;
    reader.readAsArrayBuffer(blob);
  });
}
