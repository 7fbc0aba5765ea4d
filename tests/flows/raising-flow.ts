import type { Page } from '@playwright/test';
import {
  BEN,
  button,
  doubleClick,
  enterRoom,
  expect,
  isInSight,
  logInAsGuest,
  lose,
  openRoom,
  shareButton,
  signIn,
  test,
} from './client.ts';
import {
  choose,
  dialog,
  meetConflict,
  orders,
  raiseEmergency,
  raiseLockdown,
  SCIENCE_WING,
  SPORTS_HALL,
  tellBackend,
  withoutAlerts,
} from './emergencies.ts';

const LAYOUTS = { desktop: { width: 1280, height: 800 }, phone: { width: 390, height: 844 } };

for (const [layout, viewport] of Object.entries(LAYOUTS)) {
  test(`on a ${layout}, no double click answers the question that it has opened`, async ({ backend, page }) => {
    await withoutAlerts(backend);
    await page.setViewportSize(viewport);
    await signIn(page);
    const heading = (name: string | RegExp) => page.getByRole('heading', { name });
    const raise = async () => {
      await button(page, /^Lockdown/).click();
      await doubleClick(page, button(page, 'Confirm'), heading('Where is the Emergency?'));
      await page.getByLabel('Emergency Location Dialog').click();
      await doubleClick(page, page.getByRole('option', { name: 'Science Wing' }), button(page, 'Confirm'));
    };

    // This button comes last, and moves the others.
    await button(page, 'Installation').waitFor();
    await doubleClick(page, button(page, 'Emergency'), heading('Trigger an Emergency'));
    await raise();
    await expect(button(page, 'Confirm')).toBeEnabled();
    expect(orders(backend)).toEqual([]);
    await doubleClick(page, button(page, 'Confirm'), heading(/^Lockdown/));
    await button(page, 'Trigger Another Emergency').click();
    await expect(heading('Trigger an Emergency')).toBeVisible();
    await raise();
    await doubleClick(page, button(page, 'Confirm'), heading('Will Cancel the Following'));
    await expect(button(page, 'Confirm Emergency')).toBeEnabled();
    expect(orders(backend)).toHaveLength(1);
  });
}

test('an alert that comes under a pressing finger is not acknowledged by it', async ({ backend, page }) => {
  await signIn(page, BEN);
  await expect.poll(() => backend.sync.connections()).toBe(1);
  const pressed = page.evaluate(
    () =>
      new Promise<boolean>((resolve) => {
        new MutationObserver((_, observer) => {
          const acknowledge = document.querySelector<HTMLElement>('[role="alertdialog"] button');
          if (!acknowledge) return;
          observer.disconnect();
          acknowledge.click();
          resolve(true);
        }).observe(document, { childList: true, subtree: true });
      }),
  );
  await raiseEmergency(backend);
  expect(await pressed).toBe(true);
  await button(page, 'Acknowledge').click();
  await expect(button(page, 'Acknowledge')).toHaveCount(0);
});

test('whoever is raising an emergency when an alert comes can go on with it', async ({ backend, page }) => {
  await signIn(page);
  await expect.poll(() => backend.sync.connections()).toBe(1);
  await button(page, 'Emergency').click();
  await choose(page, 'Lockdown', 'Science Wing');
  await raiseEmergency(backend, { emergency_type_id: '2', room_group_id: SPORTS_HALL });
  await button(page, 'Acknowledge').click();
  await expect(dialog(page).getByLabel('Current Emergency')).toBeVisible();
  await button(page, 'Back').click();
  await expect(page.getByLabel('Emergency Location Dialog')).toContainText('Science Wing');
  backend.log.clear();
  await button(page, 'Confirm').click();
  await expect(page.getByRole('alertdialog', { name: /^Lockdown/ })).toBeVisible();
  expect(orders(backend)).toEqual([['emergencies', { emergency_type_id: '1', room_group_id: SCIENCE_WING }]]);
});

test('a client that can’t open the dialogs for an emergency says so at the first press', async ({ backend, page }) => {
  await lose(page, 'popups');
  await signIn(page);
  await button(page, 'Emergency').click();
  await expect(page.getByText('Sorry, something went wrong.')).toBeVisible();
  await page.unrouteAll();
  await button(page, 'Emergency').click();
  await raiseLockdown(page);
  await expect.poll(() => orders(backend)).toHaveLength(1);
});

test('an alarm that reaches no display is raised all the same, and the client says so', async ({ backend, page }) => {
  await signIn(page);
  await button(page, 'Emergency').click();
  await raiseLockdown(page);
  await button(page, 'Acknowledge').click();
  await expect(page.getByText("Displays that haven't confirmed this: 4 of 4.")).toBeVisible();
  expect(orders(backend)).toHaveLength(1);
  // On a small phone, too, this notice lies on none of the dialog's buttons.
  await page.setViewportSize({ width: 390, height: 600 });
  await expect.poll(() => button(page, 'Trigger Another Emergency').evaluate(isInSight)).toBe(true);
});

test('in a room, an emergency is raised for that room, whatever goes on elsewhere', async ({ backend, box, page }) => {
  await withoutAlerts(backend);
  await raiseEmergency(backend, { room_group_id: SPORTS_HALL });
  await enterRoom(page);
  await expect(shareButton(page)).toBeVisible();
  await button(page, 'Emergency').click();
  await button(page, /^Lockdown/).click();
  await button(page, 'Confirm').click();
  await expect(dialog(page)).toContainText('Chemistry Lab');
  backend.log.clear();
  await button(page, 'Confirm').click();
  await expect.poll(() => box.room.state.emergency?.message).toContain('Lockdown');
  expect(orders(backend)).toEqual([['emergencies', { emergency_type_id: '1', room_id: '1' }]]);
});

test('the whole school is not the first choice while nobody knows its buildings', async ({ backend, page }) => {
  backend.faults.set({ path: 'room_groups', hang: true }, { path: 'GET emergency_types', status: 503 });
  await signIn(page);
  await button(page, 'Emergency').click();
  await expect(dialog(page)).toBeVisible();
  // The client asks for the types of emergencies again, and gets them now.
  backend.faults.set({ path: 'room_groups', hang: true });
  await button(page, /^Lockdown/).click();
  await button(page, 'Confirm').click();
  await expect(dialog(page)).toContainText('Select a Location');
  await expect(button(page, 'Confirm')).toBeDisabled();
  await page.getByLabel('Emergency Location Dialog').click();
  await page.getByRole('option', { name: 'Harbourview School' }).click();
  await expect(button(page, 'Confirm')).toBeEnabled();
});

test('a question about conflicts that have ended offers another try', async ({ backend, page }) => {
  await meetConflict(backend, page);
  await expect(dialog(page).getByLabel('Current Emergency')).toBeVisible();
  backend.state.data.emergencies[0]!.is_cancelled = true;
  await page.evaluate(() => window.dispatchEvent(new Event('focus')));
  await expect(dialog(page)).toContainText('There are no more conflicting emergencies');
  await button(page, 'Confirm Emergency').click();
  await expect(page.getByRole('heading', { name: /^Lockdown/ })).toBeVisible();
});

test('whoever closes the dialog before the backend has answered still learns how it went', async ({
  backend,
  page,
}) => {
  await withoutAlerts(backend);
  await page.clock.install();
  await signIn(page);
  await button(page, 'Emergency').click();
  await choose(page, 'Lockdown', 'Science Wing');
  backend.faults.set({ path: '', hang: true });
  await button(page, 'Confirm').click();
  await button(page, 'Close Dialog').click();
  await expect(dialog(page)).toHaveCount(0);
  await expect(async () => {
    await page.clock.runFor(15_000);
    await expect(page.getByText('It is not known whether the emergency has been triggered.')).toBeVisible();
  }).toPass();
});

test('a refusal is told with its reason, though the list of emergencies never comes', async ({ backend, page }) => {
  await withoutAlerts(backend);
  await raiseEmergency(backend, { room_group_id: SPORTS_HALL });
  backend.faults.set({ path: 'GET emergency_types', hang: true });
  await signIn(page);
  await button(page, 'Emergency').click();
  await expect(dialog(page).getByLabel('Current Emergency')).toBeVisible();
  await expect(dialog(page)).not.toContainText('No emergency modes are available');
  const refusal = { status: 403, body: { errors: { base: ['The office is in charge.'] } } };
  backend.faults.set({ path: 'GET emergencies', hang: true }, { path: 'POST emergencies', ...refusal });

  await button(page, 'Cancel Emergency').click();
  await expect(page.getByText('the emergency has NOT been cancelled. The office is in charge.')).toBeVisible();
  await button(page, 'Trigger Another Emergency').click();
  await raiseLockdown(page);
  await expect(page.getByText('Emergency could not be triggered: The office is in charge.')).toBeVisible();
  await expect(button(page, 'Confirm')).toBeEnabled();
});

const linkless: [who: string, enter: (page: Page) => Promise<void>][] = [
  ['a user', (page) => signIn(page, BEN)],
  [
    'a guest',
    async (page) => {
      await page.goto('/');
      await button(page, 'Guest Login').click();
      await logInAsGuest(page, 'GUEST1', 'Ms. Okafor');
    },
  ],
];
for (const [who, enter] of linkless) {
  test(`${who} without a sync link can use a room again when its alert has ended`, async ({ backend, box, page }) => {
    for (const { user } of backend.state.data.accounts) user.connect_to_sync_client_service = false;
    const { id } = await raiseEmergency(backend, { emergency_type_id: '3', room_group_id: SCIENCE_WING });
    const lists = () => backend.log.requests.filter((request) => request === 'GET emergencies').length;
    await page.clock.install();
    await enter(page);
    await expect(page.getByLabel('Room Filter')).toBeVisible();
    // Outside of a room, the client doesn't ask again and again whether the emergency has ended: it can go on for days,
    // and a whole school would ask.
    await expect(async () => {
      const before = lists();
      await page.clock.runFor(60_000);
      await page.evaluate((url) => fetch(url, { mode: 'no-cors' }), backend.url);
      expect(lists()).toBe(before);
    }).toPass();

    await openRoom(page);
    await expect(dialog(page)).toBeVisible();
    const untilAsked = async () => {
      const before = lists();
      await expect(async () => {
        await page.clock.runFor(30_000);
        expect(lists()).toBeGreaterThan(before);
      }).toPass();
    };
    // The client doesn't clear the displays each time that it asks for the list, because that would end new shares.
    const cleared = () => box.requests.filter((request) => request === 'display_none').length;
    await untilAsked();
    const before = cleared();
    await untilAsked();
    expect(cleared()).toBe(before);

    await tellBackend(backend, `emergencies/${id}/cancel`, {});
    // A question that was on its way may already have brought the end.
    await expect(async () => {
      await page.clock.runFor(30_000);
      expect(await dialog(page).count()).toBe(0);
    }).toPass();
  });
}

test('an alert leaves soon after the backend is back, also while the link is not', async ({ backend, page }) => {
  await signIn(page, BEN);
  await expect.poll(() => backend.sync.connections()).toBe(1);
  await raiseEmergency(backend);
  const alert = page.getByRole('alertdialog');
  await expect(alert).toBeVisible();
  backend.faults.set({ path: '', status: 503 });
  for (const client of backend.state.data.clients) client.auth_token = 'another one';
  backend.sync.drop();
  await expect
    .poll(() => backend.log.requests.filter((request) => request === 'GET emergencies').length)
    .toBeGreaterThan(3);
  backend.state.data.emergencies[0]!.is_cancelled = true;
  backend.faults.set({ path: 'POST', status: 503 });
  await expect(alert).toHaveCount(0, { timeout: 35_000 });
});

test('"Back" keeps the place that was chosen, and leads nowhere once the emergency is confirmed', async ({
  backend,
  page,
}) => {
  await signIn(page);
  await button(page, 'Emergency').click();
  await choose(page, 'Lockdown', 'Sports Hall');
  await button(page, 'Back').click();
  await button(page, /Evacuation/).click();
  await button(page, 'Confirm').click();
  await expect(page.getByLabel('Emergency Location Dialog')).toContainText('Sports Hall');

  backend.faults.set({ path: 'users/me', hang: true });
  await expect(button(page, 'Confirm')).toBeEnabled();
  // The second press comes while the first one still waits for the user's rights.
  await dialog(page).evaluate((element) => {
    const buttons = [...element.querySelectorAll('button')];
    for (const name of ['Back', 'Confirm']) {
      buttons.find(({ ariaLabel, textContent }) => [ariaLabel, textContent.trim()].includes(name))?.click();
    }
  });
  await expect(page.getByRole('alertdialog', { name: /^Evacuation/ })).toBeVisible();
  expect(orders(backend)).toEqual([['emergencies', { emergency_type_id: '2', room_group_id: SPORTS_HALL }]]);
  await page.getByRole('button', { name: 'Acknowledge' }).click();
  await expect(page.getByText('Trigger an Emergency')).toHaveCount(0);
});
