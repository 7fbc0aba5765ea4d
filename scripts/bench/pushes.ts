/*
 * Times the longest gap between two animation frames of a client page, first while its room is
 * quiet and then while a timer changes one share after another. Both runs use the same page and
 * the same shares, so the quiet run serves as the baseline. The box's room is changed directly
 * from this script. The box and the backend's record of the room must agree on address and screens
 * before the page enters.
 */
import type { Browser, Page } from '@playwright/test';
import { startBox } from '../../peers/box/index.ts';
import { enterRoom, ROOM, shareButton } from '../../tests/flows/client.ts';
import { inMs, newPage, startClient, type Result } from './stage.ts';

const DISPLAYS = 50;
const EVERY_MS = 10;
const DURATION_MS = 5000;
const LONGEST_MS = 50;

/** Returns the longest time between two frames during `DURATION_MS`. */
async function longestFrame(page: Page) {
  return page.evaluate(
    (duration) =>
      new Promise<number>((resolve) => {
        const begin = performance.now();
        let longest = 0;
        // The first frame only supplies `last`, so the wait for it isn't counted as a gap. After
        // that, a blocked page shows up as one large step between timestamps.
        const follow = (last: number) =>
          requestAnimationFrame((now) => {
            longest = Math.max(longest, now - last);
            if (now - begin > duration) resolve(longest);
            else follow(now);
          });
        requestAnimationFrame(follow);
      }),
    DURATION_MS,
  );
}

/** Measures the client in a room with 50 displays, while their shares change all the time. */
export async function measurePushes(browser: Browser): Promise<Result[]> {
  const screens = Array.from({ length: DISPLAYS }, (_, index) => ({
    room_position: index + 1,
    screen_name: `Display ${index + 1}`,
    supports_vp9: true,
  }));
  const [client, box] = [await startClient(), await startBox({ host: '127.0.0.98', screens })];
  const record = client.backend.state.data.rooms.find(({ id }) => id === ROOM.id);
  if (record) Object.assign(record, { ip_address: '127.0.0.98', screens });
  const page = await newPage(browser, client.url);
  await enterRoom(page);
  await shareButton(page).waitFor();

  const { room } = box;
  for (const { room_position } of screens) {
    const device = box.enter({ name: `Guest ${room_position}`, presenter: false });
    room.add('stream', device, [room_position], {
      frozen: false,
      has_audio: true,
      mute: false,
      ready: true,
      volume: 0.5,
    });
  }
  room.pushDisplays();
  await page.getByText('Guest 1 is sharing').first().waitFor();
  const idle = await longestFrame(page);

  let count = 0;
  // The turn of a display comes every 50 steps, and its volume then differs from the last time:
  // index 0 gets 0.01, then 0.51, then 0.01 again.
  const clock = setInterval(() => {
    const display = room.displays[count % DISPLAYS];
    count += 1;
    if (display) room.change(display, { frozen: count % 2 === 0, volume: (count % 100) / 100 });
  }, EVERY_MS);
  const busy = await longestFrame(page);
  // The timer has to stop before the box closes, or it would go on changing the room.
  clearInterval(clock);
  await Promise.all([client.close(), box.close()]);

  // The rate comes from the changes really made, as timers can run late: 450 changes in 5000 ms
  // count as 90 a second.
  return [
    {
      what: `${Math.round((count * 1000) / DURATION_MS)} pushes a second with ${DISPLAYS} displays: the longest frame`,
      baseline: `${inMs(idle)}, without pushes`,
      duru: inMs(busy),
      aim: `at most ${LONGEST_MS} ms`,
      reached: busy <= LONGEST_MS,
    },
  ];
}
