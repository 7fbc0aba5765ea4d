/*
 * Shares the screen twice in the desktop application and presses Stop while the box stays silent,
 * then after its links have dropped, to show that the captures end at once and the room catches up
 * later.
 */
import { watchCaptures } from './captures.ts';
import { enterRoom, expect, test } from './desktop.ts';

test('Stop in the toolbar of the desktop application waits neither for the box nor for the link', async ({
  box,
  desktop,
}) => {
  const page = await desktop.start();
  await enterRoom(page);
  const captured = await watchCaptures(page);
  // While the link is lost, the page can have two of these buttons: the toolbar's, and one on the room's screen.
  const stop = page.getByRole('button', { exact: true, name: 'Stop' }).last();
  const troubles = [
    () => (box.faults = { control_revoke: { silent: true }, display_none: { silent: true } }),
    () => box.dropLinks(),
  ];
  for (const trouble of troubles) {
    await page.getByRole('button', { name: 'Share Screen' }).click();
    await expect.poll(captured).toBeGreaterThan(0);
    await expect.poll(() => box.room.displays.map(({ data }) => data.ready)).toEqual([true]);
    await expect(stop).toBeEnabled();
    trouble();
    await stop.click();
    await expect.poll(captured, { timeout: 1000 }).toBe(0);
    // The capture had to end while the trouble lasted. The faults go only now, so that the display
    // can leave the room.
    box.faults = {};
    await expect.poll(() => box.room.displays, { timeout: 5000 }).toEqual([]);
  }
});
