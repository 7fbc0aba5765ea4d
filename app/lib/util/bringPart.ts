type Elements = Iterable<HTMLScriptElement | HTMLLinkElement>;

/** Each file's download, by its address. Those that failed are forgotten. */
const files = new Map<string, Promise<void>>();

/** What the page itself has brought needs no second download. */
function keepFilesOfPage() {
  const elements: Elements = document.querySelectorAll('script[src], link[href]');
  for (const element of elements) files.set('src' in element ? element.src : element.href, Promise.resolve());
}

async function download(address: string) {
  const response = await fetch(address);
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

/**
 * The build puts this around each `import()`, with the names of all files that it needs. Browsers never ask again for a
 * script that failed once, not even when only another script imports it. So they hear of a part when all of it is here.
 */
export async function bringPart<Part>(load: () => Promise<Part>, names: string[] = [], importer?: string) {
  if (files.size === 0) keepFilesOfPage();
  // Names begin at the file that imports them, or at the root of a build that stands there.
  const folder = importer ?? new URL(import.meta.env.BASE_URL, location.href);
  const addresses = names.map((name) => new URL(name, folder).href);
  await Promise.all(addresses.map(bring));
  return load();
}
