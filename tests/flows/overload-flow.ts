/** A whole school asks one backend: what a client does while the backend is slow, and where a filter stands between. */
import type { Page } from '@playwright/test';
import type { Backend } from '../../peers/backend/index.ts';
import { BEN, expect, signIn, test } from './client.ts';
import { acknowledge, raiseEmergency } from './emergencies.ts';

const linked = (backend: Backend, count = 1) => expect.poll(() => backend.sync.connections()).toBe(count);
const count = (backend: Backend, wanted: string) => backend.log.requests.filter((request) => request === wanted).length;
/** How often the backend has answered when a client asked for the list of emergencies. */
const answers = ({ log }: Backend) =>
  log.entries.filter(({ method, path, status }) => method === 'GET' && path === 'emergencies' && status).length;
const comeBack = (page: Page) => page.evaluate(() => void window.dispatchEvent(new Event('focus')));

/** Lets the clock run until the client has got the list of emergencies so many times. */
const untilAnswered = (page: Page, backend: Backend, times: number) =>
  expect(async () => {
    await page.clock.runFor(1000);
    expect(answers(backend)).toBeGreaterThanOrEqual(times);
  }).toPass();

/**
 * At the start, the list of rooms asks for emergencies, and so does their button. After an alert, the push does, and the
 * list of rooms, which opens again. Both times, the client asks once more some seconds later.
 */
const ASKED = 3;

for (const [when, isInEmergency] of [
  ['on a quiet day', false],
  ['in a drill', true],
] as const) {
  test(`${when}, a client waits for a slow answer before it asks again`, async ({ backend, page }) => {
    await page.clock.install();
    await signIn(page, BEN);
    await untilAnswered(page, backend, ASKED);
    if (isInEmergency) {
      backend.log.clear();
      await raiseEmergency(backend);
      await acknowledge(page).click();
      await untilAnswered(page, backend, ASKED);
    }
    backend.faults.set({ path: '', delay: 10_000 });
    backend.log.clear();
    await comeBack(page);
    await expect.poll(() => answers(backend)).toBe(1);
    expect(count(backend, 'GET emergencies')).toBe(1);
  });
}

test('in a drill, a client that would hear of the end rarely asks a failing backend', async ({ backend, page }) => {
  await page.clock.install();
  // The client takes the shortest of its random pauses.
  await page.addInitScript(() => void (Math.random = () => 0));
  await signIn(page, BEN);
  await linked(backend);
  await raiseEmergency(backend);
  await acknowledge(page).click();
  // Only with a list that is newer than the link, the client knows that it will hear of the end.
  backend.log.clear();
  await comeBack(page);
  await expect.poll(() => answers(backend)).toBeGreaterThan(0);
  backend.faults.set({ path: 'GET emergencies', status: 503 });
  backend.log.clear();
  await comeBack(page);
  // The pauses grow. After six requests, the next one takes eight seconds. A client that may miss the end asks again
  // after three.
  await expect(async () => {
    await page.clock.runFor(500);
    expect(count(backend, 'GET emergencies')).toBeGreaterThan(5);
  }).toPass();
  backend.log.clear();
  for (let second = 0; second < 5; second += 1) await page.clock.runFor(1000);
  expect(count(backend, 'GET emergencies')).toBe(0);
});

test('a start asks for the rooms once', async ({ backend, page }) => {
  await page.clock.install();
  await signIn(page, BEN);
  await linked(backend);
  await page.goto('about:blank');
  await linked(backend, 0);
  backend.log.clear();
  // After a lost connection, the client asks for everything again, at a random time in the next 45 seconds. Here it is in
  // the first five, because a busy computer adds some seconds, and after 45 the link itself counts as lost.
  await page.addInitScript(() => {
    const { random } = Math;
    Math.random = () => random() / 10;
  });
  await page.goto('/');
  await expect(page.getByLabel('Room Filter')).toBeVisible();
  await linked(backend);
  await page.clock.runFor(5000);
  await page.waitForLoadState('networkidle');
  expect(count(backend, 'GET rooms')).toBe(1);
});

test('an answer that stops in the middle closes no later question', async ({ backend, page }) => {
  await page.clock.install();
  await signIn(page, BEN);
  await linked(backend);
  backend.faults.set({ path: 'GET emergencies', stops: true });
  backend.log.clear();
  await backend.sync.push('sync:emergencies');
  await expect.poll(() => count(backend, 'GET emergencies')).toBe(1);
  backend.faults.set();
  await expect(async () => {
    await page.clock.runFor(5000);
    expect(backend.log.entries.some(({ path, status }) => path === 'emergencies' && status === 200)).toBe(true);
  }).toPass();
});

test('an alarm passes a filter that refuses WebSockets', async ({ backend, page }) => {
  backend.faults.set({ path: 'UPGRADE', status: 403 });
  await signIn(page, BEN);
  await linked(backend);
  await raiseEmergency(backend);
  await expect(acknowledge(page)).toBeVisible();
});
