import { availableParallelism } from 'node:os';
import { defineConfig } from '@playwright/test';
import { hasUnseenDisplay } from '../../scripts/setup.mjs';
import { ONE_ENCODER_THREAD } from './flags.ts';

// A browser without windows takes half of the processor time. The few flows that need a window have a fixture for it.
const browser = process.env.HEADLESS_CHROMIUM ?? process.env.CHROMIUM;

/**
 * Features that the browser runs without. The last two are lists behind the address bar: each new window loads them as
 * two pages, which takes more of the processor than most flows do. The test driver itself switches off the others, but
 * this list replaces the driver's list.
 */
const WITHOUT = [
  'AvoidUnnecessaryBeforeUnloadCheckSync',
  'DestroyProfileOnBrowserClose',
  'HttpsFirstBalancedModeAutoEnable',
  'HttpsUpgrades',
  'LensOverlay',
  'MediaRouter',
  'OptimizationHints',
  'PaintHolding',
  'SuppressFullscreenFromUnfocusedView',
  'ThirdPartyStoragePartitioning',
  'WebUIOmniboxAimPopup',
  'WebUIOmniboxPopup',
];

export default defineConfig({
  testDir: '.',
  testMatch: '*-flow.ts',
  testIgnore: hasUnseenDisplay() ? [] : '{desktop,local-network,phone,packaged}*-flow.ts',
  outputDir: '../../test-results',
  fullyParallel: true,
  // One worker can need more than one core: its browser encodes video, and its box decodes it.
  workers: Math.max(1, Math.floor(availableParallelism() / 2)),
  // Some flows watch the pace of real video, which any other program can disturb. The report names the flows that
  // needed a second try. It comes at the end, when no other flow runs.
  retries: 1,
  retryStrategy: 'isolated',
  // These times are long enough for a busy machine. A flow that passes never waits so long.
  timeout: 300_000,
  expect: { timeout: 60_000 },
  forbidOnly: Boolean(process.env.CI),
  reporter: 'list',
  use: {
    viewport: { width: 1280, height: 800 },
    locale: 'en-US',
    // A browser without windows has nobody to ask, and would refuse them.
    permissions: ['camera', 'microphone'],
    screenshot: 'only-on-failure',
    launchOptions: {
      executablePath: browser,
      // The browser shows moving test pictures in place of the screen and the cameras, and chooses them without a
      // question.
      args: [
        `--disable-features=${WITHOUT.join()}`,
        ONE_ENCODER_THREAD,
        '--use-fake-ui-for-media-stream',
        '--use-fake-device-for-media-stream=device-count=3,display-media-type=monitor',
      ],
    },
  },
});
