import type { Page } from '@playwright/test';
import { startMediaServer } from '../../peers/media/server.ts';
import { stageOf } from '../../peers/box/subjects/video-announcement/index.ts';
import { expect, signIn, test as base } from './client.ts';
import { playDesktop } from './scripted-desktop.ts';

/** Only one media server can run on a computer. */
const test = base.extend<{ announcer: Page }>({
  announcer: async ({ page, baseURL, context }, use) => {
    await context.grantPermissions(['camera', 'microphone']);
    let end: (() => unknown) | undefined;
    await playDesktop(page, {
      'mediaServer.start': async () => {
        end ??= await startMediaServer(12_819, baseURL ?? '');
      },
      'mediaServer.stop': async () => {
        await end?.();
        end = undefined;
      },
    });
    await signIn(page);
    await page.getByRole('button', { name: 'Announcements' }).click();
    await page.getByRole('button', { name: 'Video & Audio' }).click();
    await use(page);
    await end?.();
  },
});

async function chooseGroup(page: Page) {
  await page.getByRole('button', { name: 'Add Destination' }).click();
  await page.getByLabel('Both Labs').check();
  await page.getByRole('button', { name: 'Add', exact: true }).click();
}

test('an announcement reaches newer and older displays', async ({ announcer: page, addBox, backend, box }) => {
  await backend.change('rooms', '7', { containerised: true });
  const newer = await addBox('7');
  page.on('console', (m) => console.log(m.text().slice(0, 400)));
  await chooseGroup(page);
  await page.waitForTimeout(1500);
  await page.screenshot({ path: '/tmp/live-work/prepared.png' });
  await page.getByRole('button', { name: 'Start Video Announcement' }).click();
  await page.waitForTimeout(1500);
  await page.screenshot({ path: '/tmp/live-work/starting.png' });
  await expect(page.getByText('You are live on 2 displays.')).toBeVisible();
  await page.waitForTimeout(2500);
  await page.screenshot({ path: '/tmp/live-work/live.png' });
  for (const { room } of [newer, box]) {
    const { player } = stageOf(room);
    console.log(player?.frames, player?.video.perSecond, player?.audio.perSecond, player?.audible.perSecond, player?.bytes);
  }
});
