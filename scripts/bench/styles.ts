import type { Browser, Page } from '@playwright/test';
import { startBox } from '../../peers/box/index.ts';
import { enterRoom, ROOM, signIn } from '../../tests/flows/client.ts';
import { inMs, newPage, startClient, type Result } from './stage.ts';

const ROOMS = 2000;
const MESSAGES = 1000;
const LINES = 1000;
/**
 * How many times longer the styles may take than the scripts. Normally it is up to twice as long. A rule that restyles
 * a whole list made it six times.
 */
const MOST = 3;

/** How long the scripts and the styles of a page took during one action, in ms. */
interface Work {
  what: string;
  scripts: number;
  styles: number;
}

async function follow(page: Page, what: string, act: () => Promise<unknown>): Promise<Work> {
  const session = await page.context().newCDPSession(page);
  await session.send('Performance.enable');
  const read = async () => {
    const { metrics } = await session.send('Performance.getMetrics');
    const timeOf = (name: string) => 1000 * (metrics.find((metric) => metric.name === name)?.value ?? NaN);
    return { scripts: timeOf('ScriptDuration'), styles: timeOf('RecalcStyleDuration') };
  };
  const before = await read();
  await act();
  const after = await read();
  return { what, scripts: after.scripts - before.scripts, styles: after.styles - before.styles };
}

/** Scrolls to the end of a large group of rooms. Meanwhile the client adds more and more of them to the page. */
async function scrollThroughRooms(browser: Browser) {
  const client = await startClient({ groups: 1, rooms: ROOMS });
  const page = await newPage(browser, client.url);
  await signIn(page);
  await page.getByRole('button', { name: 'Room List', exact: true }).click();
  const rooms = page.locator('main li button:not([aria-label])');
  await rooms.first().waitFor();
  const work = await follow(page, `${ROOMS} rooms, while somebody scrolls through them`, async () => {
    while ((await rooms.count()) < ROOMS) await rooms.last().scrollIntoViewIfNeeded();
  });
  await client.close();
  return work;
}

async function openTexts(browser: Browser) {
  const [client, box] = [await startClient(), await startBox({ host: '127.0.0.97' })];
  const { data } = client.backend.state;
  const [message] = data.messages;
  if (message) data.messages = Array.from({ length: MESSAGES }, (_, index) => ({ ...message, id: `${index + 1}` }));
  const room = data.rooms.find(({ id }) => id === ROOM.id);
  if (room) room.ip_address = '127.0.0.97';
  await client.backend.change('organisations', '1', { enable_messages: true });
  box.room.set({ message: { id: '1', message: 'A line\n'.repeat(LINES), name: 'Ben' } });

  const page = await newPage(browser, client.url);
  await signIn(page);
  const inbox = await follow(page, `an inbox with ${MESSAGES} messages, while it opens`, async () => {
    await page.getByRole('button', { name: 'Messages' }).click();
    await page.getByRole('button', { name: 'Select Message' }).last().scrollIntoViewIfNeeded();
  });
  const other = await newPage(browser, client.url);
  await enterRoom(other);
  const classMessage = await follow(other, `a class message of ${LINES} lines, while it opens`, async () => {
    await other.getByRole('button', { name: 'Message Class' }).click();
    await other.getByRole('dialog').getByText('A line').last().scrollIntoViewIfNeeded();
  });
  await Promise.all([client.close(), box.close()]);
  return [inbox, classMessage];
}

/**
 * Measures the styles of the longest screens. If the browser tries a rule on every element, it takes many times longer
 * there than the scripts that draw the screen.
 */
export async function measureStyles(browser: Browser): Promise<Result[]> {
  const works = [await scrollThroughRooms(browser), ...(await openTexts(browser))];
  const { scripts, styles, what } = works.reduce((worst, work) => (work.styles > worst.styles ? work : worst));
  return [
    {
      what: `The styles of ${what}`,
      baseline: `${inMs(scripts)}, the scripts that draw them`,
      duru: inMs(styles),
      aim: `at most ${MOST} times as long as the scripts`,
      reached: styles <= MOST * scripts,
    },
  ];
}
