import { readFile } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';
import { chromium, type Browser, type Page } from '@playwright/test';
import { VIDEO_CONFIG } from '../../../peers/backend/subjects/organisations/video-config.ts';
import { startBox, type Box } from '../../../peers/box/index.ts';
import { enterRoom, ROOM, shareButton } from '../../../tests/flows/client.ts';
import { needBadLink } from '../../setup.mjs';
import { makeBarePage } from '../bare-page.ts';
import { inMs, median, newPage, serveBaseline, startClient, type Result } from '../stage.ts';
import { openBadLink } from './link.ts';
import { CHANGE_EVERY_MS, prepareScreen, type Scene, type Text } from './scene.ts';
import { Watch } from './watch.ts';

const HOST = '127.0.0.96';
const FILM = new URL('../../../peers/backend/subjects/media/eruption.webm', import.meta.url);
/**
 * After this time, the encoder has found out what the network carries, and the browser has cleaned up after the start of
 * the page. A share lasts much longer.
 */
const SETTLE_MS = 30_000;
const CHANGES = 7;
const GAPS = 3;
const GAP_MS = 3000;
/** A cheap laptop needs this many times longer for the same work. */
const SLOWNESS = 4;
/** Chance decides which packets are lost, so no page has the same figure twice. */
const TOLERANCE = 1.25;

/** What is shared, and what suits it best: on the bare page the hint for the browser, in Duru the user's "Smoothness". */
const SCENES: Record<Scene, { name: string; contentHint: string; smoothness: string }> = {
  text: { name: 'Small text', contentHint: 'detail', smoothness: 'balanced' },
  sheet: { name: 'A spreadsheet that scrolls', contentHint: 'detail', smoothness: 'balanced' },
  film: { name: 'A film with music', contentHint: 'motion', smoothness: 'smooth' },
};

type Link = Awaited<ReturnType<typeof openBadLink>>;
interface Span {
  begin: number;
  end: number;
}

/** What happened to a share: first it ran undisturbed for a while, then the line broke off a few times. */
interface Course extends Span {
  gaps: Span[];
  /** How much of one processor the browser took. */
  processor: number;
  texts: Text[];
  watch: Watch;
}

interface Figure {
  what: string;
  /** Less is better. Is `Infinity` for what never happened. */
  read: (course: Course) => number;
  show?: (value: number) => string;
}

const AFTER_GAP = `after ${GAP_MS / 1000} s of nothing`;

/** The pauses between the pictures of each movement. A movement never lasts longer than the time between two changes. */
function pausesOf({ begin, end, watch }: Course) {
  const pauses: number[] = [];
  for (let from = begin; from < end; from += CHANGE_EVERY_MS) {
    const times = watch.newPictures(from, from + CHANGE_EVERY_MS);
    pauses.push(...times.slice(1).map((at, index) => at - (times[index] ?? at)));
  }
  return pauses;
}

const READABLE: Figure = {
  what: 'the time until a change can be read',
  read: ({ begin, texts, watch }) => {
    const changes = texts.filter(({ drawnAt }) => drawnAt > begin).slice(0, CHANGES);
    return median(changes.map((text) => watch.readableAt(text) - text.drawnAt));
  },
};

const READABLE_AGAIN: Figure = {
  what: `the time until text can be read again ${AFTER_GAP}`,
  read: ({ gaps, texts, watch }) => {
    const recoveries = gaps.map(({ begin, end }) => {
      const times = texts.filter(({ drawnAt }) => drawnAt > begin).map((text) => watch.readableAt(text));
      return Math.min(...times) - end;
    });
    return median(recoveries);
  },
};

const PICTURES: Figure = {
  what: 'pictures a second',
  read: (course) => {
    const pauses = pausesOf(course);
    return pauses.reduce((sum, pause) => sum + pause, 0) / pauses.length;
  },
  show: (pause) => (1000 / pause).toFixed(1),
};

const STANDSTILL: Figure = {
  what: 'the longest standstill',
  read: (course) => Math.max(...pausesOf(course)),
};

const MOVES_AGAIN: Figure = {
  what: `the time until the film moves again ${AFTER_GAP}`,
  read: ({ gaps, watch }) => {
    // The first picture may come long before the next ones.
    const secondPicture = ({ end }: Span) => watch.newPictures(end, Infinity)[1] ?? Infinity;
    return median(gaps.map((gap) => secondPicture(gap) - gap.end));
  },
};

const DRIFT: Figure = {
  what: 'how far sound and picture are apart',
  read: ({ begin, end, watch }) => median(watch.driftsBetween(begin, end)),
};

const PROCESSOR: Figure = {
  what: `the share of the processor on a laptop that is ${SLOWNESS} times slower`,
  read: ({ processor }) => SLOWNESS * processor,
  show: (value) => `${(100 * value).toFixed(0)} %`,
};

const FIGURES: Record<Scene, Figure[]> = {
  text: [READABLE, READABLE_AGAIN, PROCESSOR],
  sheet: [READABLE, READABLE_AGAIN, PICTURES, STANDSTILL, PROCESSOR],
  film: [PICTURES, STANDSTILL, MOVES_AGAIN, DRIFT, PROCESSOR],
};

/** Begins the page's share, and passes on what the box gets. */
type Share = (page: Page, watch: Watch) => Promise<void>;

async function processorTime(browser: Browser) {
  const session = await browser.newBrowserCDPSession();
  const { processInfo } = await session.send('SystemInfo.getProcessInfo');
  await session.detach();
  return processInfo.reduce((sum, { cpuTime }) => sum + cpuTime, 0);
}

async function openShare(link: Link, url: string, scene: Scene, share: Share) {
  const browser = await chromium.launch({ executablePath: link.launcher });
  const page = await newPage(browser, url);
  const film = `data:video/webm;base64,${await readFile(FILM, 'base64')}`;
  const readTexts = await prepareScreen(page, scene, film);
  const watch = new Watch();
  await share(page, watch);
  return { browser, link, readTexts, watch };
}

async function measure({ browser, link, readTexts, watch }: Awaited<ReturnType<typeof openShare>>): Promise<Course> {
  /** Waits until the middle between two changes. */
  const waitForMiddle = () => wait(1.5 * CHANGE_EVERY_MS - (Date.now() % CHANGE_EVERY_MS));
  await waitForMiddle();
  const begin = Date.now();
  const before = await processorTime(browser);
  await wait(CHANGES * CHANGE_EVERY_MS);
  const end = Date.now();
  const processor = (1000 * ((await processorTime(browser)) - before)) / (end - begin);

  const gaps: Span[] = [];
  for (let gap = 0; gap < GAPS; gap += 1) {
    await waitForMiddle();
    const gapBegin = Date.now();
    await link.interrupt(GAP_MS);
    gaps.push({ begin: gapBegin, end: Date.now() });
    await wait(1.5 * CHANGE_EVERY_MS);
  }
  const texts = await readTexts();
  await browser.close();
  return { begin, end, gaps, processor, texts, watch };
}

const shareBare =
  (scene: Scene): Share =>
  async (page, watch) => {
    const share = await makeBarePage(page, {
      codec: 'video/VP9',
      contentHint: SCENES[scene].contentHint,
      picture: { maxBitrate: 6_000_000 },
      sound: { maxBitrate: 128_000 },
    });
    const { receiver } = await share(watch.onFrame);
    watch.listen(receiver);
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
    room.receivers.forEach((receiver) => watch.listen(receiver));
  };

/**
 * Measures a share over a bad network. A bare page shares the same screen at the same time, over a line of its own and
 * with the settings that suit text or films best.
 */
export const measureBadNetwork = (scene: Scene) => async (): Promise<Result[]> => {
  const missing = needBadLink();
  if (missing.length > 0) {
    console.log(`– A share over a bad network isn't measured. This needs ${missing.join(', ')}.`);
    return [];
  }
  const [baseline, client, box] = [await serveBaseline(), await startClient(), await startBox({ host: HOST })];
  const room = client.backend.state.data.rooms.find(({ id }) => id === ROOM.id);
  if (room) room.ip_address = HOST;
  const webrtc_smoothness = { default: SCENES[scene].smoothness, max: 'smooth' };
  for (const one of client.backend.state.data.organisations)
    Object.assign(one, { video_config: { ...VIDEO_CONFIG, webrtc_smoothness } });
  const chromiumPath = process.env.CHROMIUM ?? 'chromium';
  const links = [
    await openBadLink(chromiumPath, [baseline.url], 1),
    await openBadLink(chromiumPath, [client.url, client.backend.url, box.url], 2),
  ] as const;
  const shares = await Promise.all([
    openShare(links[0], baseline.url, scene, shareBare(scene)),
    openShare(links[1], client.url, scene, shareFromClient(box)),
  ]);
  await wait(SETTLE_MS);
  const [bare, duru] = await Promise.all([measure(shares[0]), measure(shares[1])]);
  await Promise.all([...links, baseline, client, box].map((one) => one.close()));

  return FIGURES[scene].map(({ read, show = inMs, what }) => {
    const [own, other] = [read(duru), read(bare)];
    return {
      what: `${SCENES[scene].name} over a bad network: ${what}`,
      baseline: `${show(other)}, a bare page`,
      duru: show(own),
      aim: 'no worse than the bare page',
      // If it never happened on the bare page, there is nothing to compare with.
      reached: Number.isFinite(other) && own <= other * TOLERANCE,
    };
  });
};
