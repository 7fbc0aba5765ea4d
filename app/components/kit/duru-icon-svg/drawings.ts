/** What an icon's file holds. */
export interface Drawing {
  shapes: SVGGElement;
  viewBox: string;
}

const drawings = new Map<string, Drawing>();
const fetches = new Map<string, Promise<Drawing | undefined>>();

function read(text: string): Drawing | undefined {
  const symbol = new DOMParser().parseFromString(text, 'image/svg+xml').querySelector('symbol');
  if (!symbol) return undefined;
  const shapes = document.createElementNS('http://www.w3.org/2000/svg', 'g');
  for (const { name, value } of symbol.attributes) if (name !== 'id') shapes.setAttribute(name, value);
  shapes.append(...symbol.childNodes);
  return { shapes, viewBox: symbol.getAttribute('viewBox') ?? '' };
}

async function load(file: string) {
  const drawing = await fetch(file)
    .then((answer) => answer.text())
    .then(read, () => undefined);
  // Without a network, or when the server is busy, the icon is missing. It is asked for again when it is shown next.
  if (drawing) drawings.set(file, drawing);
  else fetches.delete(file);
  return drawing;
}

/**
 * The icon's drawing, if it has been fetched. With a `use` element the browser would draw the file, but always a frame
 * too late: each new screen came without its icons.
 */
export const drawingOf = (file: string) => drawings.get(file);

/** Resolves with nothing when there is no such icon, or no network. */
export function fetchDrawing(file: string) {
  const running = fetches.get(file) ?? load(file);
  fetches.set(file, running);
  return running;
}
