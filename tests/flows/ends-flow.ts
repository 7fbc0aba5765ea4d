/*
 * Ends one thing after another in a room where several run, and checks what goes on. Things start
 * through requests to the box, mostly in the name of the signed-in user. They end through a
 * further request, through the page, or because the user leaves or an alert comes. `start` brings
 * the room to a wanted state, and `running` reads the box's state back as a sorted list of names.
 * The tests compare those lists, so they judge by what the box holds and not by what the page
 * shows.
 */
import type { Page } from '@playwright/test';
import type { Box } from '../../peers/box/index.ts';
import { ask, openTestApplet, TITLE } from './applets.ts';
import { AMIRA, anotherPage, BEN, button, enterRoom, expect, frames, openRoom, test } from './client.ts';
import { acknowledge, raiseEmergency, SPORTS_HALL } from './emergencies.ts';

/**
 * What can run in a room at the same time, and the request with which it begins. Only one applet can run. The question
 * is a colleague's: the client leaves the room's screen for the user's own question.
 */
const THINGS = {
  share: ['display_stream', { screens: [1], stream: 'webrtc', version: 3 }],
  film: ['display_video', { screens: [2], type: 'clickview', version: 2 }],
  clock: ['display_widget', { config: { data: { style: 'digital' }, type: 'clock' }, screens: [3] }],
  countdown: ['timer_start', {}],
  quiz: ['applet_start', { applet_id: '1' }],
  captions: ['applet_start', { applet_id: '2' }],
  question: [
    'poll_start',
    { delay: 0, questions: [{ answers: [{}, {}], type: 'yes_no' }], type: 'instant', version: 2 },
  ],
} as const;
type Thing = keyof typeof THINGS;

/**
 * A display whose type is missing here becomes undefined in the list of `running`. The list is
 * then longer than expected, and the comparison fails.
 */
const DISPLAYS: Record<string, Thing> = { stream: 'share', video: 'film', widget: 'clock' };

/**
 * Sorted, so that the order in which things began doesn't matter: a film, a clock and a timer in
 * the phase `low` give clock, countdown, film. Two displays of one type give the same name twice.
 */
function running({ room }: Box) {
  const { activeApplet, instant_poll } = room.state;
  const { phase } = room.fullState.timer as { phase: string };
  const things = room.displays.map(({ type }) => DISPLAYS[type]);
  if (['start', 'low'].includes(phase)) things.push('countdown');
  // An applet with any id but 1 counts as captions.
  if (activeApplet) things.push(activeApplet.applet_config.id === '1' ? 'quiz' : 'captions');
  if (instant_poll) things.push('question');
  return things.sort();
}

/** Sends a request as if the user had pressed a button of the client. */
async function act(box: Box, name: string, data: object = {}) {
  // The user has to be in the room already, so each test calls `enterRoom` or `openTestApplet`
  // before it acts.
  const me = [...box.room.devices.values()].find(({ userId }) => userId === AMIRA);
  if (!me) throw new Error('the user is not in the room');
  // A share also names the device that sends it. That id is known only once the user has entered,
  // so it can't stand in `THINGS`.
  await box.act(me, name, name === 'display_stream' ? { ...data, id: me.id } : { ...data });
}

/** Starts what doesn't run yet. */
async function start(box: Box, things: Thing[]) {
  for (const thing of things) {
    // Lets a test call `start` again with the same list: after the share has ended and taken the
    // quiz along, only these two are requested again.
    if (running(box).includes(thing)) continue;
    const [name, data] = THINGS[thing];
    if (thing === 'question') await box.act(box.enter({ name: 'Dana', presenter: true }), name, { ...data });
    else await act(box, name, data);
  }
  // Compares the whole list, so `start` also fails if something runs that wasn't asked for.
  await expect.poll(() => running(box)).toEqual([...things].sort());
  if (things.includes('share')) {
    // For a share, being listed isn't enough: its stream has to be ready before a test goes on to
    // end it.
    await expect.poll(() => box.room.displays.find(({ type }) => type === 'stream')?.data.ready).toBe(true);
  }
}

const strip = (page: Page) => page.getByRole('region', { name: 'Sharing' });
const back = (page: Page) => button(page, 'Back').last().click();

/**
 * Opens a screen from the room's screen, stops what it shows and goes back, so that the next end
 * finds the room's screen again.
 */
async function stopOn(page: Page, screen: string) {
  await button(page, screen).first().click();
  // The strip has a Stop button of its own. While it shows, the name would fit two buttons, or
  // stop the share instead.
  await expect(strip(page)).toBeHidden();
  await button(page, 'Stop').click();
  await expect(button(page, 'Stop')).toBeHidden();
  await back(page);
}

/** What ends, and what ends with it. Everything else goes on. */
const ENDS: [what: Thing | 'applet', takes: Thing[], end: (page: Page, box: Box) => Promise<unknown>][] = [
  ['share', ['quiz'], (page) => strip(page).getByRole('button', { exact: true, name: 'Stop' }).click()],
  ['film', ['quiz'], (page) => stopOn(page, 'Zuve Radirir')],
  ['clock', [], (page) => stopOn(page, 'Clocks and Timers')],
  ['countdown', [], (_, box) => act(box, 'timer_reset', { duration_ms: 300_000, position: 'top_left' })],
  ['question', [], (_, box) => act(box, 'poll_stop', { type: 'instant' })],
  ['applet', ['quiz', 'captions'], (_, box) => act(box, 'applet_stop')],
];

for (const applet of ['quiz', 'captions'] as const) {
  test(`an end takes only its own, beside ${applet}`, async ({ page, box }) => {
    box.room.set({ enable_applets: true });
    await enterRoom(page);
    await expect(button(page, 'Share Screen')).toBeEnabled();
    const all: Thing[] = ['film', 'clock', 'share', 'countdown', 'question', applet];
    // All ends happen in one room, one after the other. Each round first starts again what the
    // round before has ended.
    for (const [what, takes, end] of ENDS) {
      await start(box, all);
      await end(page, box);
      // Once the share ends beside the quiz, clock, countdown, film and question are left; beside
      // the captions, those stay too. The name `applet` is no thing, so there the list `takes`
      // alone removes whichever applet runs.
      const left = all.filter((thing) => thing !== what && !takes.includes(thing)).sort();
      await expect.poll(() => running(box), `after the end of the ${what}`).toEqual(left);
    }

    await start(box, all);
    await strip(page).getByRole('button', { exact: true, name: 'Annotate' }).click();
    await expect(page, 'the room’s whiteboard would end the applet').toHaveURL(/\/whiteboard\//);
    expect(running(box)).toEqual(all.sort());
  });
}

test('a student who stops their share leaves the class its quiz', async ({ page, browser, baseURL, box }) => {
  box.room.set({ enable_applets: true });
  await enterRoom(page);
  await expect(button(page, 'Share Screen')).toBeEnabled();
  await start(box, ['quiz']);
  const ben = await anotherPage(browser, baseURL);
  await enterRoom(ben, BEN);
  await button(page, 'Give Student Control').first().click();
  // This finds nothing yet. The locator looks for the button at the click, so the student's page
  // can be checked in between.
  const grant = button(page, 'Grant Control').first();
  // Look at the student's page last: a browser shares its screen only within five seconds of its last use.
  await expect(button(ben, 'Applets').last(), 'the student can open the quiz').toBeEnabled();
  await grant.click();
  // Pictures have to arrive first, so that Stop ends a share that really runs.
  await expect.poll(() => frames(box)).toBeGreaterThan(0);
  await strip(ben).getByRole('button', { exact: true, name: 'Stop' }).click();
  // Unlike the user's own share in `ENDS`, the student's takes no quiz with it.
  await expect.poll(() => running(box)).toEqual(['quiz']);
});

test('an alert clears the displays, also if it is for another building', async ({ backend, box, page }) => {
  box.room.set({ enable_applets: true });
  await enterRoom(page);
  await expect(button(page, 'Share Screen')).toBeEnabled();
  // The alert is raised once the client is connected to the backend's sync, as a push before that
  // would reach nobody.
  await expect.poll(() => backend.sync.connections()).toBe(1);
  await start(box, ['share', 'clock', 'countdown', 'film', 'question', 'quiz']);
  await raiseEmergency(backend, { room_group_id: SPORTS_HALL });
  await expect(acknowledge(page)).toBeVisible();
  await expect.poll(() => box.room.displays).toEqual([]);
  await expect(page).toHaveURL(/device-alert$/);
});

for (const usesTimer of [false, true]) {
  test(`an applet that ${usesTimer ? 'has used' : 'knows nothing of'} the timer ends`, async ({ page, box }) => {
    const frame = await openTestApplet(page, box);
    await back(page);
    await start(box, ['share', 'quiz']);
    await strip(page).getByRole('button', { exact: true, name: 'Timer' }).click();
    await button(page, 'Start Timer').click();
    await expect.poll(() => running(box)).toContain('countdown');
    if (usesTimer) await ask(frame, 'start-timer');
    // Ends the applet from the box's side, without a request of the client.
    box.room.set({ activeApplet: null });
    await expect(page.locator(TITLE)).toHaveCount(0);
    await page.waitForTimeout(600); // by then, the countdown would have ended
    // The share stays in both cases. The countdown goes only if the applet itself had asked for
    // the timer, though it was the user who started it.
    await expect.poll(() => running(box)).toEqual(usesTimer ? ['share'] : ['countdown', 'share']);
  });
}

test('the countdown ends with the last display only after a question', async ({ page, box }) => {
  await enterRoom(page);
  await expect(button(page, 'Share Screen')).toBeEnabled();
  const question = page.getByText('If you stop this, the active timer will also stop.');
  // The clock is the only display here, so its stop leaves none. In `ENDS` the same stop asks
  // nothing, because film and share still show.
  await start(box, ['clock', 'countdown']);
  await button(page, 'Clocks and Timers').click();
  await button(page, 'Stop').click();
  await expect(question).toBeVisible();
  await button(page, 'Confirm Option').click();
  await expect.poll(() => running(box)).toEqual([]);
});

test('nobody is asked before a film ends with the visit, but the browser asks before a clock does', async ({
  page,
  box,
}) => {
  await enterRoom(page);
  await expect(button(page, 'Share Screen')).toBeEnabled();
  await start(box, ['film']);
  await page.getByText('Room List').click();
  await expect(page.getByLabel('Room Filter')).toBeVisible();
  await expect.poll(() => running(box)).toEqual([]);
  await openRoom(page);
  await expect(button(page, 'Share Screen')).toBeEnabled();
  await start(box, ['clock']);
  await expect(button(page, 'Stop All')).toBeVisible();
  // Listens before the page is closed, or the dialog could come and go unnoticed.
  const asked = page.waitForEvent('dialog');
  await page.close({ runBeforeUnload: true });
  // Dismissing the dialog keeps the page open, so the clock has to be running still.
  await (await asked).dismiss();
  expect(running(box)).toEqual(['clock']);
});
