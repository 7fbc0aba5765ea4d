import { availableParallelism } from 'node:os';
import { defineConfig } from '@playwright/test';
import { hasUnseenDisplay } from '../../scripts/setup.mjs';

const browser = process.env.CHROMIUM ?? 'chromium';

/**
 * The last two are the lists behind the address bar. Each new window loads them as two pages, which takes more of the
 * processor than most flows do. The others are the test driver's own, since its list gives way to this one.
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
  testIgnore: hasUnseenDisplay() ? [] : '{desktop,phone,packaged}*-flow.ts',
  outputDir: '../../test-results',
  fullyParallel: true,
  // One worker can need more than one core: its browser encodes video, and its box decodes it.
  workers: Math.max(1, Math.floor(availableParallelism() / 2)),
  // Some flows watch the pace of real video, which any other program can disturb. The report names those that needed it.
  retries: 1,
  // Long enough for a busy machine. A flow that passes never waits so long.
  timeout: 120_000,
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
        `--disable-features=${WITHOUT.join()}`,
        '--use-fake-ui-for-media-stream',
        '--use-fake-device-for-media-stream=device-count=3,display-media-type=monitor',
      ],
    },
  },
});
