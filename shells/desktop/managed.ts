/** Explains to the user why the client doesn't open: the school forbids programs to control its browsers. */
import { readdirSync, readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import environment from '../../config/environment.mjs';
import { startBrowser } from './browser.ts';
import type { Outcome } from './ending.ts';
import type { Host } from './host.ts';
import type { Site } from './site.ts';

const LOCALE = Intl.DateTimeFormat().resolvedOptions().locale;
const TEXTS = fileURLToPath(new URL('../../translations/', import.meta.url));

/**
 * Returns the texts that tell why the client doesn't open. Users in Brazil get the Portuguese of Portugal, and users
 * whose language has no texts get English.
 */
function readTexts() {
  const wanted = LOCALE.toLowerCase();
  const [language = ''] = wanted.split('-');
  const files = readdirSync(TEXTS).sort();
  const file = files.find((name) => name === `${wanted}.json`) ?? files.find((name) => name.startsWith(`${language}-`));
  return JSON.parse(readFileSync(TEXTS + (file ?? 'en-gb.json'), 'utf8')).managed_browser;
}

function managedPage() {
  const { administrators, heading, in_browser, reason } = readTexts();
  const address = `https://${environment('production').primaryDomain}`;
  return `<!doctype html>
<html lang="${LOCALE}">
  <head>
    <meta charset="utf-8" />
    <meta name="viewport" content="width=device-width" />
    <title>Duru</title>
    <link rel="icon" href="/images/duru_icon_notification.png" />
    <style>
      body { max-width: 34rem; margin: 12vh auto; padding: 0 1.5rem; font: 1.125rem/1.5 system-ui, sans-serif; color: #26074f; background: #f5f2eb; }
      h1 { font-size: 1.6rem; line-height: 1.25; }
      a { font-weight: 600; color: #0d2f86; }
      footer { margin-top: 2rem; padding-top: 1rem; border-top: 2px solid #e9e4d9; font-size: 0.95rem; color: #5f4d80; }
    </style>
  </head>
  <body>
    <h1>${heading}</h1>
    <p>${reason}</p>
    <p>${in_browser} <a href="${address}" target="_blank">${address}</a></p>
    <footer>${administrators}</footer>
  </body>
</html>
`;
}

/** Shows a page that tells the user why the client can't open, until the user closes the window. */
export function explainRefusal(program: string, site: Site, home: string): Host {
  const { exited, end } = startBrowser(program, site.show(managedPage()), { site, home });
  const outcome = exited.finally(site.close).then((code): Outcome => (code === 0 ? 'over' : 'crash'));
  return { outcome, quit: () => end(), startAgain: () => {} };
}
