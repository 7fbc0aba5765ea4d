import { defineConfig } from '@playwright/test';

const browser = process.env.CHROMIUM ?? 'chromium';

export default defineConfig({
  testDir: '.',
  testMatch: '*-flow.ts',
  outputDir: '../../test-results',
  fullyParallel: true,
  workers: 4,
  timeout: 60_000,
  // Several browsers encode video at once here.
  expect: { timeout: 10_000 },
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
