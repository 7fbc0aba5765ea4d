import type { Page } from '@playwright/test';
import type { Backend } from '../../peers/backend/index.ts';
import { AMIRA, expect, signIn } from './client.ts';

/** Raises or ends an emergency at the backend, as Amira would. Resolves with the emergency. */
export async function tellBackend(backend: Backend, path: string, body: object) {
  const amira = backend.state.data.accounts.find(({ user }) => user.email === AMIRA);
  const headers = {
    'Content-Type': 'application/json',
    'X-User-Email': AMIRA,
    'X-User-Token': amira?.user.auth_token ?? '',
  };
  const response = await fetch(`${backend.url}/api/v1/${path}`, {
    method: 'POST',
    headers,
    body: JSON.stringify(body),
  });
  return (await response.json()).emergency as { id: string };
}

export const raiseEmergency = (backend: Backend, body: object = {}) =>
  tellBackend(backend, 'emergencies', { emergency_type_id: '1', ...body });

export const SCIENCE_WING = '4';
export const SPORTS_HALL = '5';

export const dialog = (page: Page) => page.getByRole('dialog', { name: 'Emergency Dialog' });

/** Chooses the type of an emergency and then its place. Another "Confirm" raises the emergency. */
export async function choose(page: Page, type: string, place: string) {
  await page.getByRole('button', { name: type }).click();
  await page.getByRole('button', { name: 'Confirm' }).click();
  await page.getByLabel('Emergency Location Dialog').click();
  await page.getByRole('option', { name: place }).click();
}

/** Raises a lockdown in the Science Wing. Call this when the first dialog for it opens. */
export async function raiseLockdown(page: Page) {
  await choose(page, 'Lockdown', 'Science Wing');
  await page.getByRole('button', { name: 'Confirm' }).click();
}

/**
 * Switches device alerts off. The school's clients then hear of emergencies from the list alone, so no alert covers
 * what comes next.
 */
export const withoutAlerts = (backend: Backend) =>
  backend.change('organisations', '1', { enable_device_alerts: false });

/** Signs in, and orders a lockdown where another emergency goes on. The client asks whether to end that one. */
export async function meetConflict(backend: Backend, page: Page) {
  await withoutAlerts(backend);
  await raiseEmergency(backend, { emergency_type_id: '3', room_group_id: SCIENCE_WING });
  await signIn(page);
  await page.getByRole('button', { name: 'Emergency', exact: true }).click();
  await page.getByRole('button', { name: 'Trigger Another Emergency' }).click();
  await raiseLockdown(page);
}

/** The requests with which the client has raised and ended emergencies. */
export const orders = ({ log }: Backend) =>
  log.entries
    .filter(({ method, path }) => method === 'POST' && path.startsWith('emergencies'))
    .map(({ body, path }) => [path, body]);

export const acknowledge = (page: Page) => page.getByRole('button', { name: 'Acknowledge' });

/** Counts how often the backend was told that a user has acknowledged this emergency. */
export const acknowledgements = ({ log }: Backend, { id }: { id: string }) =>
  log.entries.filter(
    ({ path, body, status }) =>
      path === 'device_alerts/acknowledge' && (body as { emergency_id: string }).emergency_id === id && status! < 300,
  ).length;

/**
 * Raises a lockdown, and corrects it to an evacuation whose picture doesn't load. As soon as the evacuation is on the
 * screen, a finger presses where the lockdown had its button. `findView` returns the page that shows the alerts.
 */
export async function correctAlert(backend: Backend, findView: () => Page | undefined) {
  const lockdown = await raiseEmergency(backend);
  await expect.poll(findView).toBeDefined();
  const view = findView()!;
  await view.context().route('**/evacuation.svg', (route) => route.abort());
  const expectPicture = (name: string) =>
    expect
      .poll(() => view.locator('img:visible').evaluateAll((all) => all.map((one) => one.getAttribute('src'))))
      .toEqual([expect.stringContaining(name), expect.stringContaining('logo')]);
  await expectPicture('lockdown.svg');
  await expect(acknowledge(view)).toBeEnabled();
  const place = await acknowledge(view).boundingBox();

  const finger = await view.evaluateHandle(
    ({ x, y }) => ({
      pressed: new Promise<void>((resolve) => {
        new MutationObserver((_, observer) => {
          const headings = [...document.querySelectorAll('h1')].map(({ textContent }) => textContent);
          if (!headings.some((text) => text.startsWith('Evacuation'))) return;
          observer.disconnect();
          (document.elementFromPoint(x, y) as HTMLElement).click();
          resolve();
        }).observe(document, { characterData: true, childList: true, subtree: true });
      }),
    }),
    { x: place!.x + place!.width / 2, y: place!.y + place!.height / 2 },
  );
  const evacuation = await raiseEmergency(backend, { emergency_type_id: '2' });
  await finger.evaluate(({ pressed }) => pressed);
  await expectPicture('default-emergency.png');
  await expect(view.getByRole('heading', { name: /^Evacuation/ })).toBeVisible();
  await acknowledge(view).click();
  await expect.poll(() => acknowledgements(backend, evacuation)).toBe(1);
  expect(acknowledgements(backend, lockdown)).toBe(0);
}
