/** The content of an icon's file. */
export interface Drawing {
  shapes: SVGGElement;
  viewBox: string;
}

/** The address of an icon's file. */
export const fileOf = (name: string) => `${import.meta.env.BASE_URL}images/icons/${name}.svg`;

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
  // Forget a failed request, so that the next use of the icon sends a new one.
  if (drawing) drawings.set(file, drawing);
  else fetches.delete(file);
  return drawing;
}

/**
 * Returns the icon's drawing if its file has been fetched. We don't let a `use` element fetch the file, because the
 * browser would draw the icon a frame too late: each new screen would first show without icons.
 */
export const drawingOf = (file: string) => drawings.get(file);

/** Resolves with `undefined` if the file can't be fetched or holds no icon. */
export function fetchDrawing(file: string) {
  const running = fetches.get(file) ?? load(file);
  fetches.set(file, running);
  return running;
}
