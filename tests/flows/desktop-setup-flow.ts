import type { Page } from '@playwright/test';
import { startNewBoxes, type NewBoxes } from '../../peers/new-boxes/index.ts';
import { AMIRA, expect, logIn, test as base } from './devices.ts';

/** Three new boxes. The second has a password that nobody told the school. */
const BOXES = [
  { mac: '02:00:00:a1:c4:e2' },
  { mac: '02:00:00:b7:7f:05', password: 'changed-by-somebody' },
  { mac: '02:00:00:c0:39:8d', version: '3.8.0' },
];

const test = base.extend<{ air: NewBoxes }>({
  air: async ({}, use) => {
    const air = await startNewBoxes(BOXES);
    await use(air);
    await air.close();
  },
});

const heading = (page: Page, name: string) => page.getByRole('heading', { name });
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();

async function choose(page: Page, list: string, option: string) {
  await page.getByRole('combobox', { name: list, exact: true }).click();
  await page.getByRole('option', { name: option }).click();
}

/** From the first screen to the list of profiles. */
async function begin(page: Page) {
  await press(page, 'Harbourview School');
  await logIn(page, AMIRA);
  await press(page, 'Installation');
}

test('of three boxes one fails, is tried again, and then left out of the report', async ({ air, backend, desktop }) => {
  const page = await desktop.start({ system: 'mac', env: { DURU_NEW_BOXES: air.url } });
  await begin(page);
  await page.getByRole('button', { name: 'Classrooms Installation', exact: true }).click();
  await choose(page, 'Location', 'Science Wing');
  await choose(page, 'Room', 'Biology Lab');
  await press(page, 'Next');
  await press(page, 'Scan for Devices');
  await expect(page.getByText('Available Devices (3)')).toBeVisible();
  await press(page, 'Select All');
  await press(page, 'Configure Devices');
  await press(page, 'Confirm Option');
  await expect(page.getByText('1 device failed to be configured.')).toBeVisible({ timeout: 60_000 });

  const paths = () => air.boxes.map(({ received }) => received.map(({ path }) => path));
  const first = ['now', 'updateupload', 'display', 'time', 'network'];
  const third = ['now', 'display', 'time', 'network'];
  expect(paths()).toEqual([first, [], third]);
  await press(page, 'Retry');
  await expect(page.getByText('All devices failed to be configured.')).toBeVisible({ timeout: 60_000 });
  expect(paths()).toEqual([first, [], third]);

  await press(page, 'Skip');
  await press(page, 'Done');
  await expect(heading(page, 'Configuration Complete')).toBeVisible();
  const [audit, ...others] = backend.state.data.box_setup_audits;
  expect(others).toEqual([]);
  expect(audit).toMatchObject({
    box_setup_profile_id: '1',
    location: { identifier: '7', mode: 'fixed', room_group_id: '4', room_type: 'classroom' },
    mac_addresses: ['02:00:00:a1:c4:e2', '02:00:00:c0:39:8d'],
    notes: {},
    wifi_mac_addresses: { '02:00:00:a1:c4:e2': '06:00:00:a1:c4:e2', '02:00:00:c0:39:8d': '06:00:00:c0:39:8d' },
  });
});
