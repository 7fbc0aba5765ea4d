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
