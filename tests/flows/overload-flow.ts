/** A whole school asks one backend: what a client does while the backend is slow, and where a filter stands between. */
import type { Backend } from '../../peers/backend/index.ts';
import { BEN, expect, signIn, test } from './client.ts';
import { acknowledge, raiseEmergency } from './emergencies.ts';

const linked = (backend: Backend, count = 1) => expect.poll(() => backend.sync.connections()).toBe(count);
const count = (backend: Backend, wanted: string) => backend.log.requests.filter((request) => request === wanted).length;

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
  // The client soon asks again, so there may already be several requests.
  await expect.poll(() => count(backend, 'GET emergencies')).toBeGreaterThan(0);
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
