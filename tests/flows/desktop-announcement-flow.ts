/*
 * Announces a shared screen from the desktop client to two boxes, and follows it through a
 * minimised window, a sleeping computer and a closed window. The three parts run one after another
 * on the same page, and each needs the start button that the part before has left ready. What the
 * boxes receive is read from their players, since the window itself can't be seen for part of the
 * time.
 */
import { playerOf, prepareAnnouncement, seesMovement, startButton, takeTurn } from './announcements.ts';
import { AMIRA, expect, logIn, test } from './desktop.ts';

/** Flags for the browser. The test driver needs the first one to reach the page. */
const FLAGS = '--remote-debugging-port=0 --use-fake-device-for-media-stream';

test('a screen is announced from a small window, also while that is minimised', async ({
  addBox,
  backend,
  box,
  desktop,
}) => {
  await backend.change('rooms', '7', { containerised: true });
  const newerBox = await addBox('7');
  const endTurn = await takeTurn();
  const page = await desktop.start({ env: { DURU_BROWSER_FLAGS: FLAGS } });
  await page.getByRole('button', { name: 'Harbourview School' }).click();
  await logIn(page, AMIRA);
  await prepareAnnouncement(page);
  const size = () => page.evaluate(() => ({ height: innerHeight, width: innerWidth }));
  const before = await size();
  await page.getByRole('button', { name: 'Toggle Share Screen' }).click();
  await startButton(page).click();
  await expect.poll(size).toEqual({ height: 270, width: 480 });
  for (const display of [box, newerBox]) await seesMovement(display);
  await desktop.command('xdotool', 'key', 'F5');
  await desktop.command('xdotool', 'search', '--onlyvisible', '--name', 'Duru', 'windowminimize');
  // The count starts after the window is minimised, so the 30 further frames can't come from the
  // time before.
  const seen = playerOf(box)?.frames ?? 0;
  await expect.poll(() => playerOf(box)?.frames).toBeGreaterThan(seen + 30);
  // A usual click waits until the button is visible and stable, which a minimised window may not
  // grant. The event is sent to the button directly.
  await page.getByRole('button', { name: 'Stop Live Broadcast' }).dispatchEvent('click');
  await expect.poll(size).toEqual(before);
  await expect(startButton(page)).toBeEnabled();

  // Nobody who closes their laptop while an announcement starts is live when they open it again.
  for (const display of [box, newerBox]) display.faults = { getPorts: { silent: true }, init_device: { silent: true } };
  await startButton(page).click();
  await expect(page.getByText('Please hold')).toBeVisible();
  await desktop.sleep(600);
  await expect(page.getByText('Please hold')).toBeHidden();
  await expect(page.getByRole('dialog')).toHaveCount(0);
  await expect(startButton(page)).toBeEnabled();
  // The last part needs a start that succeeds, so the faults must go first.
  for (const display of [box, newerBox]) display.faults = {};

  // A closed window ends the announcement, and nobody is filmed behind it.
  await startButton(page).click();
  await page.getByRole('button', { name: 'Stop Live Broadcast' }).waitFor();
  await desktop.command('wmctrl', '-c', 'Duru');
  for (const display of [box, newerBox]) await expect.poll(() => playerOf(display)).toBeUndefined();
  await expect(page.getByRole('button', { name: 'Toggle Video' })).toHaveAttribute('aria-pressed', 'false');
  await expect(startButton(page)).toBeAttached();
  endTurn();
});
