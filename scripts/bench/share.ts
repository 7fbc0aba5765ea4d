/*
 * Compares how long a click on Share takes to bring a first frame to the box, from a bare page and
 * from the client. Each page is prepared once and yields a function for one round: share, wait for
 * the frame, stop. The rounds of both alternate, so a slow spell of the machine tends to hit both.
 */
import type { Browser, Page } from '@playwright/test';
import { startBox, type Box } from '../../peers/box/index.ts';
import type { Receiver } from '../../peers/box/receiver.ts';
import { enterRoom, ROOM, shareButton } from '../../tests/flows/client.ts';
import { makeBarePage } from './bare-page.ts';
import { calmest, inMs, newPage, serveBaseline, startClient, type Result } from './stage.ts';

const ROUNDS = 9;

/** Notes when the user has clicked, by the clock that the box reads, too. */
const watchClicks = (page: Page) =>
  page.evaluate(() => {
    // Event timestamps count from the start of the page. Adding `timeOrigin` turns them into time
    // since the epoch, which can be compared with times taken outside the browser.
    const keep = ({ timeStamp }: Event) => Object.assign(window, { clickedAt: performance.timeOrigin + timeStamp });
    addEventListener('click', keep, { capture: true });
  });

/**
 * Each click replaces the noted time, also the one on Stop, so this must be read before the share
 * is stopped.
 */
const clickedAt = (page: Page) => page.evaluate(() => (window as unknown as { clickedAt: number }).clickedAt);

/** Waits until the box has got the first frame. Returns the time since the click. */
async function timeToFrame(page: Page, receiver: () => Receiver | undefined) {
  // The receiver is asked for anew each time, as it may not exist yet when the wait begins. The
  // steps of 20 ms don't blur the result, because `firstFrameAt` holds the time itself.
  while (!receiver()?.firstFrameAt) await new Promise((resolve) => setTimeout(resolve, 20));
  return (receiver()?.firstFrameAt ?? NaN) - (await clickedAt(page));
}

async function openBarePage(browser: Browser, url: string) {
  const page = await newPage(browser, url);
  const share = await makeBarePage(page);
  await watchClicks(page);
  return async () => {
    const { receiver, stop } = await share();
    const time = await timeToFrame(page, () => receiver);
    await stop();
    return time;
  };
}

async function openRoom(browser: Browser, url: string, box: Box) {
  const page = await newPage(browser, url);
  await enterRoom(page);
  await shareButton(page).waitFor();
  await watchClicks(page);
  return async () => {
    await shareButton(page).click();
    // Takes the first receiver in the room for the one of this round, which holds only while no
    // earlier share is left there.
    const time = await timeToFrame(page, () => [...box.room.receivers.values()][0]);
    await page.getByRole('button', { exact: true, name: 'Stop' }).click();
    await page.getByText('You are sharing', { exact: true }).waitFor({ state: 'hidden' });
    return time;
  };
}

/** Measures the time from the press of Share to the first picture at the box. The browser chooses the screen itself. */
export async function measureShare(browser: Browser): Promise<Result[]> {
  const [baseline, client, box] = [await serveBaseline(), await startClient(), await startBox({ host: '127.0.0.99' })];
  const room = client.backend.state.data.rooms.find(({ id }) => id === ROOM.id);
  // Has to come before `openRoom`, whose page gets the room's address from this backend.
  if (room) room.ip_address = '127.0.0.99';
  const shareBare = await openBarePage(browser, baseline.url);
  const share = await openRoom(browser, client.url, box);
  const bare: number[] = [];
  const whole: number[] = [];
  for (let round = 0; round < ROUNDS; round += 1) {
    bare.push(await shareBare());
    whole.push(await share());
  }
  await Promise.all([baseline.close(), client.close(), box.close()]);

  // Of 9 rounds, `calmest` takes the third shortest, at index floor(9 × 0.25) = 2. If that is 400
  // ms for the bare page, the client may take up to 520 ms.
  const ratio = calmest(whole) / calmest(bare);
  return [
    {
      what: 'Share pressed: the box decodes the first frame',
      baseline: `${inMs(calmest(bare))}, a bare page`,
      duru: `${inMs(calmest(whole))}, ${ratio.toFixed(2)}×`,
      aim: 'at most 1.3×',
      reached: ratio <= 1.3,
    },
  ];
}
