type Elements = Iterable<HTMLScriptElement | HTMLLinkElement>;

/** Each file's download, by its address. Those that failed are forgotten. */
const files = new Map<string, Promise<void>>();

/** What the page itself has brought needs no second download. */
function keepFilesOfPage() {
  const elements: Elements = document.querySelectorAll('script[src], link[href]');
  for (const element of elements) files.set('src' in element ? element.src : element.href, Promise.resolve());
}

/** The server no longer has a file of this build. Asking again won't help. */
export class FileGone extends Error {}

let whenGone: (() => Promise<unknown>) | undefined;

/** The client may find a newer build then. Whoever wants the file waits for the end of this. */
export const onFileGone = (act: typeof whenGone) => void (whenGone = act);

/** Many servers send the page in place of a file that they don't have. */
const isPage = ({ headers }: Response) => /html/i.test(headers.get('Content-Type') ?? '');

async function download(address: string) {
  let response = await fetch(address);
  // The browser may have kept that page from a time when the build was still being copied.
  if (isPage(response)) response = await fetch(address, { cache: 'reload' });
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
    // Some servers forbid the browser to keep files. It asked once more then, and one may have gone in between.
    await Promise.all(addresses.map(download));
    throw error;
  }
}

/**
 * The build puts this around each `import()`, with the names of all files that it needs. Browsers never ask again for a
 * script that failed once, not even when only another script imports it. So they hear of a part when all of it is here.
 */
export async function bringPart<Part>(load: () => Promise<Part>, names: string[] = [], importer?: string) {
  if (files.size === 0) keepFilesOfPage();
  // Names begin at the file that imports them, or at the root of a build that stands there.
  const folder = importer ?? new URL(import.meta.env.BASE_URL, location.href);
  const addresses = names.map((name) => new URL(name, folder).href);
  try {
    await Promise.all(addresses.map(bring));
    return await run(load, addresses);
  } catch (error) {
    if (error instanceof FileGone) await whenGone?.();
    throw error;
  }
}
