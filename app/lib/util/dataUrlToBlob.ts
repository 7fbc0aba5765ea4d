/**
 * Fetches the content of a data URL or any other address. It ignores the status: the error page of a 404 counts as
 * content.
 */
export async function dataUrlToBlob(url: string) {
  return new Promise<Blob>((resolve, reject) => {
    const request = new XMLHttpRequest();
    request.open('GET', url);
    request.responseType = 'blob';
    request.onload = () => resolve(request.response as Blob);
    // eslint-disable-next-line @typescript-eslint/prefer-promise-reject-errors -- callers know it by its status
    request.onerror = () => reject(request.status);
    request.send();
  });
}
