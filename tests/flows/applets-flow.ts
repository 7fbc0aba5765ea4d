import type { Page } from '@playwright/test';
import { anotherPage, BEN, enterRoom, expect, test } from './client.ts';

const applet = (page: Page) => page.frameLocator('iframe[title="Applet Frame"]');

test.beforeEach(({ box }) => box.room.set({ enable_applets: true }));

test('a presenter starts an applet, and its pages in two browsers hear of each other', async ({
  page,
  browser,
  baseURL,
}) => {
  await enterRoom(page);
  await page.getByRole('button', { name: 'Applets' }).click();
  await page.getByRole('button', { name: 'Applet test-applet' }).click();
  await expect(applet(page).getByText('ready-response')).toBeVisible();

  const student = await anotherPage(browser, baseURL);
  await enterRoom(student, BEN);
  await student.getByRole('button', { name: 'Applets' }).click();
  await applet(student).getByRole('button', { name: 'applet', exact: true }).click();
  await expect(applet(page).getByText('Hello to all other pages')).toBeVisible();
  await student.context().close();
});
