import type { Page } from '@playwright/test';
import type { Backend } from '../../peers/backend/index.ts';

/** Raises or ends an emergency at the backend, as the user with this id would. Resolves with the emergency. */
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

/** Chooses the type of an emergency and then its place. Another "Confirm" raises the emergency. */
export async function choose(page: Page, type: string, place: string) {
  await page.getByRole('button', { name: type }).click();
  await page.getByRole('button', { name: 'Confirm' }).click();
  await page.getByLabel('Emergency Location Dialog').click();
  await page.getByRole('option', { name: place }).click();
}

/** The requests with which the client has raised and ended emergencies. */
export const orders = ({ log }: Backend) =>
  log.entries
    .filter(({ method, path }) => method === 'POST' && path.startsWith('emergencies'))
    .map(({ body, path }) => [path, body]);
