/** The first morning after the holidays: what the device has stored is old, and the backend is overloaded. */
import type { Page } from '@playwright/test';
import type { Backend, Fault } from '../../peers/backend/index.ts';
import { expect, openRoom, shareButton, signIn, test } from './client.ts';

const DAY_MS = 24 * 3_600_000;
const expired = (page: Page) => page.getByText('Sorry, your session has expired. Please log in again.');

/** Signs in, and waits until the client has its identity. Then opens the client again after some days. */
async function comeBackAfter(days: number, page: Page, backend: Backend, fault: Omit<Fault, 'path'>) {
  await signIn(page);
  await expect.poll(() => backend.log.requests).toContain('GET users/identity');
  await expect(page.getByText('Science Wing')).toBeVisible();
  backend.faults.set({ path: '', ...fault });
  await page.clock.setSystemTime(Date.now() + days * DAY_MS);
  await page.reload();
}

const mornings: [what: string, days: number, fault: Omit<Fault, 'path'>][] = [
  ['a proxy hides that the backend is down', 8, { page: 'hidden', status: 502 }],
  ['a proxy answers with a page of its own', 8, { page: 'readable' }],
  ['each answer takes six seconds', 8, { delay: 6000 }],
  ['the client’s keys are more than a month old, and there are too many requests', 32, { status: 429 }],
  ['the client’s keys are more than a month old, and nobody can read the answers', 32, { page: 'hidden', status: 503 }],
];
for (const [what, days, fault] of mornings) {
  test(`after the holidays, a teacher can work though ${what}`, async ({ page, backend, box }) => {
    box.door.asksForSignature = true;
    await comeBackAfter(days, page, backend, fault);
    await openRoom(page);
    await expect(shareButton(page)).toBeVisible();
    await expect(expired(page)).toBeHidden();
  });
}
