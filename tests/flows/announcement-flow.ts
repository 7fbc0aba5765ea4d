import type { Page } from '@playwright/test';
import type { Box } from '../../peers/box/index.ts';
import { startMediaServer } from '../../peers/media/server.ts';
import { playerOf, prepareAnnouncement, seesColour, seesMovement, startButton, takeTurn } from './announcements.ts';
import { expect, signIn, test as base } from './client.ts';
import { playDesktop } from './scripted-desktop.ts';

interface Fixtures {
  mediaServer: { isRunning: boolean; start: (origin: string) => Promise<void>; stop: () => Promise<void> };
  /** Behind the backend's relay, in the same group as the older `box`. */
  newerBox: Box;
  /** The desktop application, ready to announce something on both boxes. */
  announcer: Page;
}

const test = base.extend<Fixtures>({
  mediaServer: [
    async ({}, use) => {
      const giveTurn = await takeTurn();
      let end: (() => unknown) | undefined;
      const server = {
        get isRunning() {
          return end !== undefined;
        },
        async start(origin: string) {
          end ??= await startMediaServer(12_819, origin);
        },
        async stop() {
          await end?.();
          end = undefined;
        },
      };
      await use(server);
      await server.stop();
      giveTurn();
    },
    { timeout: 0 },
  ],
  newerBox: async ({ addBox, backend }, use) => {
    await backend.change('rooms', '7', { containerised: true });
    await use(await addBox('7'));
  },
  announcer: async ({ baseURL, box: _box, mediaServer, newerBox: _newerBox, page }, use) => {
    await page.context().grantPermissions(['camera', 'microphone']);
    await playDesktop(page, {
      'mediaServer.start': () => mediaServer.start(baseURL ?? ''),
      'mediaServer.stop': () => mediaServer.stop(),
    });
    await signIn(page);
    await prepareAnnouncement(page);
    await use(page);
  },
});

// They take turns anyway, and other workers need not wait for them.
test.describe.configure({ mode: 'default' });

const DARK = [40, 40, 40];
const CAMERA = [0, 135, 0];

test('displays of both kinds show the camera and let the office be heard', async ({
  announcer: page,
  backend,
  box,
  mediaServer,
  newerBox,
}) => {
  const both = [box, newerBox];
  await startButton(page).click();
  await expect(page.getByText('You are live on 2 displays.')).toBeVisible();
  for (const display of both) {
    expect(playerOf(display)?.frames).toBeGreaterThan(0);
    await seesMovement(display);
    await seesColour(display, 'edge', CAMERA);
    await expect.poll(() => playerOf(display)?.audible.perSecond).toBeGreaterThan(0);
  }

  // Both may be off; then the displays say so.
  await page.getByRole('button', { name: 'Toggle Microphone' }).click();
  for (const display of both) {
    await seesColour(display, 'sign', DARK);
    await expect.poll(() => playerOf(display)?.audible.perSecond).toBe(0);
  }
  await page.getByRole('button', { name: 'Toggle Video' }).click();
  for (const display of both) await seesColour(display, 'edge', DARK);

  await page.getByRole('button', { name: 'End Video Announcement' }).click();
  await expect(page.getByText('Announcement ended')).toBeVisible();
  await expect(startButton(page)).toBeEnabled();
  for (const display of both) await expect.poll(() => playerOf(display)).toBeUndefined();
  expect(mediaServer.isRunning).toBe(false);
  expect(backend.state.data.live_broadcasts).toMatchObject([{ is_stopped: true, live_broadcast_group_id: '1' }]);
});
