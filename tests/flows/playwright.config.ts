import { availableParallelism } from 'node:os';
import { defineConfig } from '@playwright/test';

const browser = process.env.CHROMIUM ?? 'chromium';

export default defineConfig({
  testDir: '.',
  testMatch: '*-flow.ts',
  outputDir: '../../test-results',
  fullyParallel: true,
  // Each has a browser that encodes video, and a box that decodes it.
  workers: Math.min(4, Math.ceil(availableParallelism() / 2)),
  // Patience for a machine that has more to do. A test that passes waits for none of it.
  timeout: 180_000,
  expect: { timeout: 30_000 },
  forbidOnly: Boolean(process.env.CI),
  reporter: 'list',
  use: {
    viewport: { width: 1280, height: 800 },
    locale: 'en-US',
    screenshot: 'only-on-failure',
    launchOptions: {
      executablePath: browser,
      // Moving test pictures stand for the screen and the cameras, and nobody has to pick them.
      args: [
        '--use-fake-ui-for-media-stream',
        '--use-fake-device-for-media-stream=device-count=3,display-media-type=monitor',
      ],
    },
  },
});
