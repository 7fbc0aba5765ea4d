const BASE = import.meta.env.BASE_URL;

/** Files that the page has or is fetching, by their address. */
const files = new Map<string, Promise<unknown>>();

function present(address: string) {
  return [...document.querySelectorAll('script[src], link[href]')].some(
    (element) => (element as HTMLScriptElement).src === address || (element as HTMLLinkElement).href === address,
  );
}

function addStyles(href: string) {
  const link = Object.assign(document.createElement('link'), { href, rel: 'stylesheet', crossOrigin: '' });
  return new Promise((resolve, reject) => {
    link.onload = resolve;
    link.onerror = () => {
      link.remove();
      reject(new Error(`${href} could not be loaded`));
    };
    document.head.append(link);
  });
}

async function fetchScript(address: string) {
  const response = await fetch(address);
  if (!response.ok) throw new Error(`${address} could not be loaded: ${response.status}`);
  await response.arrayBuffer();
}

function bring(address: string) {
  let load = files.get(address);
  if (!load) {
    load = present(address) ? Promise.resolve() : address.endsWith('.css') ? addStyles(address) : fetchScript(address);
    load.catch(() => files.delete(address));
    files.set(address, load);
  }
  return load;
}

/**
 * The build calls this for each `import()`, with the files that it needs. Browsers remember a script that failed for as
 * long as the page lives, also one that another script imports. So they are asked for it only when all files are here.
 */
export async function bringPart<Part>(load: () => Promise<Part>, names: string[] = []) {
  await Promise.all(names.map((name) => bring(new URL(BASE + name, location.href).href)));
  return load();
}
