import { fetchWithTimeout } from './fetchWithTimeout.ts';
import { sleep } from './sleep.ts';

/** The pauses before the second, the third and the fourth try to load a part of the client. */
const PAUSES_MS = [200, 1000, 3000];

type Elements = Iterable<HTMLScriptElement | HTMLLinkElement>;

/**
 * The download of each file of the build, by its address. Failed downloads are removed, so that the next call tries
 * again.
 */
const files = new Map<string, Promise<void>>();

/** Marks the files that the page itself has loaded as downloaded, so that the client doesn't download them again. */
function keepFilesOfPage() {
  const elements: Elements = document.querySelectorAll('script[src], link[href]');
  for (const element of elements) files.set('src' in element ? element.src : element.href, Promise.resolve());
}

/** The server no longer has a file of this build. Asking again won't help. */
export class FileGone extends Error {}

let whenGone: (() => void) | undefined;

/** Sets the function that runs when a file is gone. */
export const onFileGone = (act: typeof whenGone) => void (whenGone = act);

/** Many servers send `index.html` in place of a file that they don't have. */
const isPage = ({ headers }: Response) => /html/i.test(headers.get('Content-Type') ?? '');

/** A server that hasn't begun to answer after this time may never answer. */
const SILENCE_MS = 10_000;

async function download(address: string) {
  let response = await fetchWithTimeout(address, {}, SILENCE_MS);
  // The server may have sent a page while the build was still being copied to it, and the browser may have cached this
  // wrong answer. Ask the server again, without the cache.
  if (isPage(response)) response = await fetchWithTimeout(address, { cache: 'reload' }, SILENCE_MS);
  if (response.status === 404 || isPage(response)) throw new FileGone(`${address} is gone`);
  if (!response.ok) throw new Error(`${address} could not be loaded: ${response.status}`);
  await response.arrayBuffer();
}

function addStyles(href: string) {
  const link = Object.assign(document.createElement('link'), { href, rel: 'stylesheet', crossOrigin: '' });
  return new Promise<void>((resolve, reject) => {
    link.onload = () => resolve();
    link.onerror = () => {
      link.remove();
      reject(new Error(`${href} could not be loaded`));
    };
    document.head.append(link);
  });
}

function bring(address: string) {
  const begun = files.get(address);
  if (begun) return begun;
  const file = download(address).then(() => (address.endsWith('.css') ? addStyles(address) : undefined));
  files.set(address, file);
  file.catch(() => files.delete(address));
  return file;
}

async function run<Part>(load: () => Promise<Part>, addresses: string[]) {
  try {
    return await load();
  } catch (error) {
    // The import has failed, although all its files had been downloaded before. Download them again: if the server has
    // lost one in between, `download` throws `FileGone`.
    await Promise.all(addresses.map(download));
    throw error;
  }
}

async function patiently<Part>(load: () => Promise<Part>) {
  for (const pause of PAUSES_MS) {
    try {
      return await load();
    } catch (error) {
      if (error instanceof FileGone) throw error;
      await sleep(pause);
    }
  }
  return load();
}

/**
 * Loads the script of a worker into the browser's cache. Call this before a worker starts: when the page has been open
 * for days, the cache may have lost the script, and the server may have only a newer build. The worker would then never
 * answer.
 */
export const loadWorker = (address: string) => bringPart(() => download(address));

/**
 * The build puts this function around each `import()`, with the names of all files that the import needs. Some browsers
 * never load a script again after its download has failed once. So this function downloads all files first, and only
 * then lets the browser import them. A failed download is tried again.
 */
export async function bringPart<Part>(load: () => Promise<Part>, names: string[] = [], importer?: string) {
  if (files.size === 0) keepFilesOfPage();
  // The names of the files are relative to the file with the `import()`, if the build has passed its address as
  // `importer`. Otherwise they are relative to the root of the build.
  const folder = importer ?? new URL(import.meta.env.BASE_URL, location.href);
  const addresses = names.map((name) => new URL(name, folder).href);
  try {
    return await patiently(async () => {
      await Promise.all(addresses.map(bring));
      return run(load, addresses);
    });
  } catch (error) {
    if (error instanceof FileGone) whenGone?.();
    throw error;
  }
}
