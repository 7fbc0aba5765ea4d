import { dataUrlToBlob } from './dataUrlToBlob.ts';

/** Unlike `dataUrlToBlob`, this fails on a status such as 404, because an error page is not the wanted content. */
export async function fetchBlob(url: string) {
  if (url.startsWith('data:')) return dataUrlToBlob(url);
  const response = await fetch(url);
  if (!response.ok) throw new Error(`fetching URL failed with status ${response.status}`);
  return response.blob();
}
