import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import type { Page } from '@playwright/test';

/** The first screen may load at most this amount of scripts. */
export const MOST_SCRIPT_KB = 350;

interface Seen {
  scripts: string[];
  time: number;
}

/** Notes when the page shows these words, and which scripts it has loaded until then. */
export const watchFor = (page: Page, words: string) =>
  page.addInitScript((wanted) => {
    const seen = new Promise((resolve) => {
      const look = () => {
        if (!document.body?.textContent.includes(wanted)) return;
        observer.disconnect();
        const paths = performance.getEntriesByType('resource').map(({ name }) => new URL(name).pathname);
        const scripts = paths.filter((path) => path.endsWith('.js'));
        // The browser draws the words at the end of the frame, after the frame's callbacks.
        requestAnimationFrame(() => setTimeout(() => resolve({ scripts, time: performance.now() })));
      };
      const observer = new MutationObserver(look);
      observer.observe(document, { characterData: true, childList: true, subtree: true });
    });
    Object.assign(window, { seen });
  }, words);

export async function open(page: Page) {
  await page.goto('/');
  return page.evaluate(() => (window as unknown as { seen: Promise<Seen> }).seen);
}

/** The size of these scripts in kB, compressed as servers send them. */
export async function compressed(dist: string, scripts: string[]) {
  const files = await Promise.all([...new Set(scripts)].map((path) => readFile(join(dist, path))));
  return files.reduce((sum, file) => sum + gzipSync(file).length, 0) / 1000;
}
