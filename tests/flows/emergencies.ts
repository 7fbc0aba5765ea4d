import type { Page } from '@playwright/test';
import type { Backend } from '../../peers/backend/index.ts';

/** Somebody at the backend: raises or ends an emergency, and gives it back. */
export async function tellBackend(backend: Backend, path: string, body: object, id = '100') {
  const user = backend.state.data.accounts.find((account) => account.user.id === id)?.user;
  const headers = {
    'Content-Type': 'application/json',
    'X-User-Email': user?.email ?? '',
    'X-User-Token': user?.auth_token ?? '',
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

/** In the list of types, and then in that of places. Another "Confirm" raises the emergency. */
export async function choose(page: Page, type: string, place: string) {
  await page.getByRole('button', { name: type }).click();
  await page.getByRole('button', { name: 'Confirm' }).click();
  await page.getByLabel('Emergency Location Dialog').click();
  await page.getByRole('option', { name: place }).click();
}

/** What the backend was asked to raise and to end. */
export const orders = ({ log }: Backend) =>
  log.entries
    .filter(({ method, path }) => method === 'POST' && path.startsWith('emergencies'))
    .map(({ body, path }) => [path, body]);
