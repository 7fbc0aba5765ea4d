/** The few pages and pictures that records point to. */
const avatar = (letter: string, colour: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 64 64"><rect width="64" height="64" rx="32" fill="${colour}"/>` +
  `<text x="32" y="42" font-family="sans-serif" font-size="28" font-weight="700" fill="#fff" text-anchor="middle">${letter}</text></svg>`;

/** What isn't JSON. */
export class Picture {
  /**
   * The type defaults to SVG, so drawings pass their text alone, while pages must name
   * `text/html`.
   */
  constructor(
    readonly text: string,
    readonly type = 'image/svg+xml',
  ) {}
}

/**
 * The charset is declared in the page because its type, plain `text/html`, names none, and the
 * texts hold characters such as ’.
 */
const page = (title: string, text: string) =>
  `<!doctype html><html lang="en"><meta charset="utf-8"><title>${title}</title>` +
  `<body style="font:16px/1.5 system-ui;margin:24px"><h1>${title}</h1><p>${text}</p></body></html>`;

/**
 * Keys are whole paths with the leading slash, looked up by `pathname`. Other routes build
 * addresses such as `/messages/1.html` by hand, so a renamed key must change there as well.
 */
export const FILES: Record<string, Picture> = {
  '/pictures/office.svg': new Picture(avatar('S', '#1171e9')),
  '/pictures/lockdown.svg': new Picture(avatar('L', '#c2263a')),
  '/pictures/evacuation.svg': new Picture(avatar('E', '#b25000')),
  '/pictures/medical.svg': new Picture(avatar('M', '#0b7a4b')),
  '/messages/1.html': new Picture(
    page('Parents’ evening on Thursday', 'All rooms of the ground floor are open from 6 pm.'),
    'text/html',
  ),
  '/messages/2.html': new Picture(
    page('New displays', 'Some rooms have larger displays now. Share your screen and see.'),
    'text/html',
  ),
};
