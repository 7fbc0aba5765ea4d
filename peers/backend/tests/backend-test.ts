/*
 * Tests the backend from outside, with HTTP requests and socket.io links, and now and then through
 * the backend object itself. One instance serves all tests, so its clients, log and faults carry
 * over from one test to the next, and a test that sets a fault must clear it. The expected names,
 * ids and counts depend on the seeded data.
 */
import assert from 'node:assert/strict';
import { after, before, test } from 'node:test';
import { io } from 'socket.io-client';
import { PASSWORD, startBackend, type Backend } from '../index.ts';

let backend: Backend;
before(async () => void (backend = await startBackend()));
after(() => backend.close());

const origin = 'http://localhost:4200';
const headers = { 'X-User-Email': 'amira@harbourview.example', 'X-User-Token': 'token-100', Origin: origin };

/**
 * Headers in `init` replace the default ones as a whole, so callers that pass their own must
 * repeat `Origin` if they need it. The body is parsed whatever the status, so a reply without JSON
 * makes this throw.
 */
async function ask(path: string, init: RequestInit = {}) {
  const response = await fetch(`${backend.url}/api/v1/${path}`, { headers: { Origin: origin }, ...init });
  return {
    status: response.status,
    cors: response.headers.get('access-control-allow-origin'),
    body: await response.json(),
  };
}

test('a party is asked for where one is needed, and errors can be read across origins', async () => {
  assert.equal((await ask('rooms', { headers })).body.rooms.length, 13);
  // The first case sends no credentials, the second a known address with a wrong token. Without
  // the CORS header on the refusal, a browser would hide the 401 from the client's code.
  for (const wrong of [{}, { ...headers, 'X-User-Token': 'guessed' }]) {
    const { status, cors } = await ask('rooms', { headers: { Origin: origin, ...wrong } });
    assert.deepEqual([status, cors], [401, origin]);
  }
});

test('an emergency reaches the devices of its organisation alone', async () => {
  // `token` comes after `headers` and overrides the sender: an empty object leaves Amira as the
  // one who raises the emergency.
  const raise = async (token: Record<string, string>, body: object) =>
    ask('emergencies', {
      method: 'POST',
      headers: { ...headers, ...token, 'Content-Type': 'application/json' },
      body: JSON.stringify(body),
    });
  // Registers a client, then opens its link with the id and token from that answer. It returns
  // only once the link stands, so that nothing sent afterwards is missed.
  const listen = async (email: string, token: string) => {
    const pair = { 'X-User-Email': email, 'X-User-Token': token };
    const { client } = (await ask('events/update_client', { method: 'POST', headers: pair })).body;
    const auth = { authToken: client.auth_token, clientId: client.id };
    const socket = io(backend.url, { path: '/sync/client/v1/live', auth, reconnection: false });
    const heard: string[] = [];
    socket.on('sync', ({ type }: { type: string }, acknowledge: () => void) => {
      heard.push(type);
      // `push` waits for this. Without it, each push would last until its timeout.
      acknowledge();
    });
    await new Promise<void>((resolve) => socket.on('connect', resolve));
    return { socket, heard };
  };
  const school = await listen('ben@harbourview.example', 'token-101');
  const company = await listen('hana@larch.example', 'token-107');

  const student = { 'X-User-Email': 'ben@harbourview.example', 'X-User-Token': 'token-101' };
  assert.equal((await raise(student, { emergency_type_id: '1' })).status, 403);
  const { emergency } = (await raise({}, { emergency_type_id: '1', room_group_id: '1' })).body;
  // The emergency is also for the rooms on the building's floors, which are subgroups of the building.
  assert.deepEqual(
    emergency.box_list.map(({ id }: { id: string }) => id),
    ['502', '503', '504', '505', '506', '509'],
  );
  // Names no organisation, so both links get it. Messages on one link keep their order and `push`
  // waits for the acknowledgements, so an emergency sent earlier would already be in `heard` when
  // the lists are compared.
  await backend.sync.push('sync:rooms');
  assert.deepEqual([school.heard, company.heard], [['emergencies', 'sync:emergencies', 'sync:rooms'], ['sync:rooms']]);
  school.socket.close();
  company.socket.close();
});

test('signing in needs the right password at the right organisation', async () => {
  const signIn = (organisation_id: string, password: string) =>
    ask('users/sign_in', {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify({ user: { email: 'amira@harbourview.example', password, organisation_id } }),
    });
  assert.equal((await signIn('1', PASSWORD)).body.user.name, 'Amira Stone');
  assert.equal((await signIn('1', 'wrong')).body.error, 'Invalid email or password.');
  // The password is right, but the account belongs to organisation 1.
  assert.equal((await signIn('2', PASSWORD)).status, 401);
  assert.equal(backend.personOf('amira@harbourview.example', 'token-100')?.name, 'Amira Stone');
  assert.equal(backend.personOf('amira@harbourview.example', 'guessed'), undefined);
  // Comes after the sign-ins, so that the log already holds requests that carried the password.
  assert.ok(!JSON.stringify(backend.log.entries).includes(PASSWORD));
});

test('faults delay and refuse as they are told', async () => {
  backend.faults.set({ path: 'GET organisations', status: 503, body: { error: 'busy' } });
  assert.deepEqual((await ask('organisations')).body, { error: 'busy' });
  // Clears the fault. Otherwise the next request would get the 503 too.
  backend.faults.set();
  // At 10 a page, 23 organisations fill pages of 10, 10 and 3, so the third page holds 3.
  const { organisations, meta } = (await ask('organisations?per_page=10&page=3')).body;
  assert.deepEqual([organisations.length, meta], [3, { total_pages: 3, count: 23 }]);
});

test('what can’t be read is refused, and ends nothing', async () => {
  const post = { method: 'POST', headers: { 'Content-Type': 'application/json' }, body: '{"user"' };
  assert.equal((await ask('users/sign_in', post)).status, 400);
  // `%E0` begins a UTF-8 character that never ends, so decoding the path fails.
  assert.equal((await ask('organisations/%E0')).status, 400);
  assert.equal((await ask('organisations')).status, 200);
});

test('a device that registers again stays the same client', async () => {
  const register = async (hardware_id: string) => {
    const body = JSON.stringify({ client: { hardware_id } });
    const json = { ...headers, 'Content-Type': 'application/json' };
    return (await ask('events/update_client', { method: 'POST', headers: json, body })).body.client.id;
  };
  // The hardware id decides: the same one twice gives one client, another one gives a new client.
  assert.equal(await register('laptop'), await register('laptop'));
  assert.notEqual(await register('laptop'), await register('tablet'));
});

test('a change reaches registered clients alone', async () => {
  const { client } = (await ask('events/update_client', { method: 'POST', headers })).body;
  // The client id is right in both calls below, so the token alone decides whether the link opens.
  const connect = (authToken: string) =>
    io(backend.url, { path: '/sync/client/v1/live', auth: { authToken, clientId: client.id }, reconnection: false });

  const stranger = connect('guessed');
  const refused = await new Promise<Error>((resolve) => stranger.on('connect_error', resolve));
  assert.equal(refused.message, 'authentication_failed');

  const socket = connect(client.auth_token);
  await new Promise<void>((resolve) => socket.on('connect', resolve));
  // Listens before the change is made, since the message may arrive while `change` is still
  // running.
  const heard = new Promise<{ type: string }>((resolve) =>
    socket.on('sync', (message: { type: string }, acknowledge: () => void) => {
      acknowledge();
      resolve(message);
    }),
  );
  await backend.change('rooms', '3', { name: 'Room 13' });
  assert.equal((await heard).type, 'sync:rooms');
  socket.close();
});
