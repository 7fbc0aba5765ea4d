/** The few pages and pictures that records point to. */
const avatar = (letter: string, colour: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 64 64"><rect width="64" height="64" rx="32" fill="${colour}"/>` +
  `<text x="32" y="42" font-family="sans-serif" font-size="28" font-weight="700" fill="#fff" text-anchor="middle">${letter}</text></svg>`;

const page = (title: string, text: string) =>
  `<!doctype html><html lang="en"><meta charset="utf-8"><title>${title}</title>` +
  `<body style="font:16px/1.5 system-ui;margin:24px"><h1>${title}</h1><p>${text}</p></body></html>`;

export const FILES: Record<string, { type: string; body: string }> = {
  '/pictures/office.svg': { type: 'image/svg+xml', body: avatar('S', '#1171e9') },
  '/messages/1.html': {
    type: 'text/html',
    body: page('Parents’ evening on Thursday', 'All rooms of the ground floor are open from 6 pm.'),
  },
  '/messages/2.html': {
    type: 'text/html',
    body: page('New displays in the Science Wing', 'The labs have larger displays now. Share your screen and see.'),
  },
};
