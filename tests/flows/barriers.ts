import { createRequire } from 'node:module';
import type { Page } from '@playwright/test';
import type { AxeResults } from 'axe-core';

export const AXE = createRequire(import.meta.url).resolve('axe-core/axe.min.js');

/**
 * Colours of texts and their backgrounds. Their contrast is too low, but these colours are given and can't be changed.
 */
const FIXED_COLOURS = new Set(['#ffffff on #0082fa', '#0082fa on #ffffff', '#ffffff on #eb5757']);

/**
 * Other programs look for controls by given names, which differ from the visible texts. Screen readers say the visible
 * text as a description.
 */
const FIXED_NAME = /aria-(?:description|describedby)=/;

/** Lists what would keep people with disabilities from using the page. The page must have loaded `AXE`. */
export async function barriers(page: Page) {
  const { violations } = await page.evaluate(() => {
    const { axe } = window as unknown as { axe: { run: () => Promise<AxeResults> } };
    return axe.run();
  });
  return violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .flatMap(({ id, nodes }) => nodes.map((node) => ({ id, html: node.html, colours: node.any[0]?.data })))
    .filter(
      ({ id, colours }) => id !== 'color-contrast' || !FIXED_COLOURS.has(`${colours.fgColor} on ${colours.bgColor}`),
    )
    .filter(({ id, html }) => id !== 'label-content-name-mismatch' || !FIXED_NAME.test(html))
    .map(({ id, html, colours }) => `${id}: ${html} ${JSON.stringify(colours)}`);
}
