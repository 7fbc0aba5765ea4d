import { setTimeout as wait } from 'node:timers/promises';
import { chromium, type Browser, type Page } from '@playwright/test';
import { startBox, type Box } from '../../../peers/box/index.ts';
import { enterRoom, ROOM, shareButton } from '../../../tests/flows/client.ts';
import { needBadLink } from '../../setup.mjs';
import { makeBarePage } from '../bare-page.ts';
import { inMs, median, newPage, serveBaseline, startClient, type Result } from '../stage.ts';
import { openBadLink } from './link.ts';
import { CHANGE_EVERY_MS, prepareScreen } from './scene.ts';
import { Watch } from './watch.ts';

const HOST = '127.0.0.96';
/** After this time, the encoder has found out what the network carries. */
const SETTLE_MS = 8000;
const CHANGES = 7;
const GAPS = 3;
const GAP_MS = 3000;
/** A cheap laptop needs this many times longer for the same work. */
const SLOWNESS = 4;
/** Chance decides which packets are lost, so no page has the same figure twice. */
const TOLERANCE = 1.25;

type Link = Awaited<ReturnType<typeof openBadLink>>;
/** Begins the page's share, and passes on what the box gets. */
type Share = (page: Page, watch: Watch) => Promise<void>;

async function processorTime(browser: Browser) {
  const session = await browser.newBrowserCDPSession();
  const { processInfo } = await session.send('SystemInfo.getProcessInfo');
  await session.detach();
  return processInfo.reduce((sum, { cpuTime }) => sum + cpuTime, 0);
}

async function openShare(link: Link, url: string, share: Share) {
  const browser = await chromium.launch({ executablePath: link.launcher });
  const page = await newPage(browser, url);
  const readTexts = await prepareScreen(page);
  const watch = new Watch();
  await share(page, watch);
  return { browser, link, readTexts, watch };
}

async function measure({ browser, link, readTexts, watch }: Awaited<ReturnType<typeof openShare>>) {
  /** Waits until the middle between two changes. */
  const waitForMiddle = () => wait(1.5 * CHANGE_EVERY_MS - (Date.now() % CHANGE_EVERY_MS));
  await waitForMiddle();
  const begin = Date.now();
  const before = await processorTime(browser);
  await wait(CHANGES * CHANGE_EVERY_MS);
  const processor = (SLOWNESS * ((await processorTime(browser)) - before) * 1000) / (Date.now() - begin);

  const gaps: { begin: number; end: number }[] = [];
  for (let gap = 0; gap < GAPS; gap += 1) {
    await waitForMiddle();
    const gapBegin = Date.now();
    await link.interrupt(GAP_MS);
    gaps.push({ begin: gapBegin, end: Date.now() });
    await wait(1.5 * CHANGE_EVERY_MS);
  }
  const texts = await readTexts();
  await browser.close();

  const changes = texts.filter(({ drawnAt }) => drawnAt > begin).slice(0, CHANGES);
  const recoveries = gaps.map(({ begin, end }) => {
    const times = texts.filter(({ drawnAt }) => drawnAt > begin).map((text) => watch.readableAt(text));
    return Math.min(...times) - end;
  });
  return {
    processor,
    readable: median(changes.map((text) => watch.readableAt(text) - text.drawnAt)),
    recovery: median(recoveries),
  };
}

const shareBare: Share = async (page, watch) => {
  const share = await makeBarePage(page, { contentHint: 'detail', picture: { maxBitrate: 6_000_000 } });
  await share(watch.onFrame);
};

const shareFromClient =
  ({ room }: Box): Share =>
  async (page, watch) => {
    const show = room.onPicture;
    room.onPicture = (id) => {
      const frame = room.pictures.get(id);
      if (frame) watch.onFrame(frame);
      show(id);
    };
    await enterRoom(page);
    await shareButton(page).click();
    while (room.pictures.size === 0) await wait(50);
  };

/**
 * Measures a share of small text over a bad network. A bare page shares the same screen at the same time, over a line of
 * its own and with the settings that suit text best.
 */
export async function measureBadNetwork(): Promise<Result[]> {
  const missing = needBadLink();
  if (missing.length > 0) {
    console.log(`– A share over a bad network isn't measured. This needs ${missing.join(', ')}.`);
    return [];
  }
  const [baseline, client, box] = [await serveBaseline(), await startClient(), await startBox({ host: HOST })];
  const room = client.backend.state.data.rooms.find(({ id }) => id === ROOM.id);
  if (room) room.ip_address = HOST;
  const chromiumPath = process.env.CHROMIUM ?? 'chromium';
  const links = [
    await openBadLink(chromiumPath, [baseline.url], 1),
    await openBadLink(chromiumPath, [client.url, client.backend.url, box.url], 2),
  ] as const;
  const shares = await Promise.all([
    openShare(links[0], baseline.url, shareBare),
    openShare(links[1], client.url, shareFromClient(box)),
  ]);
  await wait(SETTLE_MS);
  const [bare, duru] = await Promise.all([measure(shares[0]), measure(shares[1])]);
  await Promise.all([...links, baseline, client, box].map((one) => one.close()));

  const compare = (what: string, figure: keyof typeof duru, show = inMs): Result => {
    const [own, other] = [duru[figure], bare[figure]];
    return {
      what: `Small text over a bad network: ${what}`,
      baseline: `${show(other)}, a bare page`,
      duru: show(own),
      aim: 'no worse than the bare page',
      // If the text of the bare page could never be read, there is nothing to compare with.
      reached: Number.isFinite(other) && own <= other * TOLERANCE,
    };
  };
  return [
    compare('the time until a change can be read', 'readable'),
    compare(`the time until text can be read again after ${GAP_MS / 1000} s of nothing`, 'recovery'),
    compare(
      `the share of the processor on a laptop that is ${SLOWNESS} times slower`,
      'processor',
      (value) => `${(100 * value).toFixed(0)} %`,
    ),
  ];
}
