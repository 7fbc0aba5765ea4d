/** The content of a data URL, or of any other address, whatever status it comes with. */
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
