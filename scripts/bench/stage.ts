import { rename } from 'node:fs/promises';
import { chromium, type Browser, type Page } from '@playwright/test';
import { build } from 'vite';
import { startBackend, type BackendOptions } from '../../peers/backend/index.ts';
import { serveClient } from '../serve.mjs';

export const CLIENT = 'dist-bench/client';
const BASELINE = 'dist-bench/baseline';

export interface Result {
  what: string;
  /** Of the same run; nothing where the aim is a fixed one. */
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
    // A moving test picture stands for the screen, and nobody has to pick it.
    args: ['--use-fake-ui-for-media-stream', '--use-fake-device-for-media-stream=display-media-type=monitor'],
  });

/** As on somebody's first day. */
export async function newPage(browser: Browser, baseURL: string): Promise<Page> {
  const context = await browser.newContext({
    baseURL,
    ignoreHTTPSErrors: true, // boxes make their certificates themselves
    locale: 'en-US',
    viewport: { width: 1280, height: 800 },
  });
  // The loader of these scripts names functions with a helper that pages don't have.
  await context.addInitScript('globalThis.__name = (value) => value');
  // Whoever steers a browser gets a copy of each line of its console. Users don't pay for that.
  await context.addInitScript(() => {
    for (const level of ['debug', 'error', 'info', 'log', 'warn'] as const) console[level] = () => {};
  });
  return context.newPage();
}

export const serveBaseline = () => serveClient({ dist: BASELINE });

/** The client beside a backend of its own. */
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

/** What else the machine does only ever adds to a long time, so the calmest quarter of the rounds tells. */
export const calmest = (times: number[]) => rank(times, 0.25);

export const inMs = (value: number) => `${value.toFixed(value < 10 ? 1 : 0)} ms`;
