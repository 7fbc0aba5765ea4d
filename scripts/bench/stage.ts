import { rename } from 'node:fs/promises';
import { chromium, type Browser, type Page } from '@playwright/test';
import { build } from 'vite';
import { startBackend, type BackendOptions } from '../../peers/backend/index.ts';
import { serveClient } from '../serve.mjs';

export const CLIENT = 'dist-bench/client';
const BASELINE = 'dist-bench/baseline';

export interface Result {
  what: string;
  /** The figure of the baseline, from the same run. Some measurements have no baseline. */
  baseline?: string;
  duru: string;
  aim: string;
  reached: boolean;
}

const buildPage = (page: string, outDir: string) =>
  build({
    mode: 'production',
    logLevel: 'error',
    build: { outDir, emptyOutDir: true, rolldownOptions: { input: { main: page } } },
  });

export async function buildPages() {
  await buildPage('index.html', CLIENT);
  await buildPage('tests/bench/index.html', BASELINE);
  await rename(`${BASELINE}/tests/bench/index.html`, `${BASELINE}/index.html`);
}

export const launch = () =>
  chromium.launch({
    executablePath: process.env.CHROMIUM,
    // A moving test picture takes the place of the screen, and the browser shares it without asking.
    args: ['--use-fake-ui-for-media-stream', '--use-fake-device-for-media-stream=display-media-type=monitor'],
  });

/** Opens a page without any stored data, as for a new user. */
export async function newPage(browser: Browser, baseURL: string): Promise<Page> {
  const context = await browser.newContext({
    baseURL,
    ignoreHTTPSErrors: true, // boxes make their own certificates, which browsers don't trust
    locale: 'en-US',
    viewport: { width: 1280, height: 800 },
  });
  // The loader of these scripts adds calls of `__name`, which pages don't have.
  await context.addInitScript('globalThis.__name = (value) => value');
  // The browser sends each line of the console to this script, which takes time. Users don't have that cost.
  await context.addInitScript(() => {
    for (const level of ['debug', 'error', 'info', 'log', 'warn'] as const) console[level] = () => {};
  });
  return context.newPage();
}

export const serveBaseline = () => serveClient({ dist: BASELINE });

/** Starts the client with its own backend. */
export async function startClient(options?: BackendOptions) {
  const backend = await startBackend(options);
  const { url } = backend;
  const defaultBackends = [{ name: 'Bench', url, portal: url, relay: url, sync: url, wildcardCert: false }];
  const client = await serveClient({ dist: CLIENT, config: { defaultBackends } });
  const close = async () => {
    await client.close();
    await backend.close();
  };
  return { backend, close, url: client.url };
}

function rank(times: number[], share: number) {
  const sorted = [...times].sort((a, b) => a - b);
  return sorted[Math.floor(sorted.length * share)] ?? NaN;
}

export const median = (times: number[]) => rank(times, 0.5);

/**
 * Returns the time that about a quarter of the rounds stay below. Other work of the machine can only make a round
 * slower, never quicker.
 */
export const calmest = (times: number[]) => rank(times, 0.25);

export const inMs = (value: number) => `${value.toFixed(value < 10 ? 1 : 0)} ms`;
