import assert from 'node:assert/strict';
import { generateKeyPairSync, sign } from 'node:crypto';
import { connect } from 'node:net';
import { after, afterEach, before, test } from 'node:test';
import { colourOf, startBox, type Box } from '../index.ts';
import { Client, until } from './client.ts';

const people = (email: string) => ({ name: email, presenter: !email.startsWith('student') });
const clients: Client[] = [];
let box: Box;
before(async () => void (box = await startBox({ people, port: 0 })));
afterEach(() => {
  clients.splice(0).forEach((client) => client.close());
  box.reset();
});
after(() => box.close());

function client(email: string) {
  const one = new Client(box, email);
  clients.push(one);
  return one;
}

async function enter(email: string) {
  const one = client(email);
  await one.enter();
  await until(() => one.state.display_list);
  return one;
}

/** Shares a picture of one colour, and waits until the box shows it. */
async function share(one: Client, colour: number[], wishes: object = {}) {
  const reply = await one.ask('display_stream', { id: one.id, version: 3, ...wishes });
  assert.equal(reply.success, true);
  await until(() => one.last('start_stream'));
  const { id } = one.displays.at(-1) ?? { id: '' };
  await one.stream(id, colour);
  await until(() => one.displays.some((display) => display.id === id && display.data.ready));
  return id;
}

test('who enters signs, then tells the code; a trusted device is asked no more', async () => {
  const { privateKey, publicKey } = generateKeyPairSync('rsa', { modulusLength: 1024 });
  const identity = { client_public_key: publicKey.export({ format: 'pem', type: 'spki' }) };
  box.door.asksForSignature = true;
  box.door.roomCode = '4711';
  const teacher = client('teacher');

  const { challenge: text, reason } = await teacher.enter({ identity });
  assert.equal(reason, 'challenge');
  const challenge = sign('sha256', Buffer.from(text as string), privateKey).toString('base64');
  const asked = await teacher.enter({ challenge, identity });
  assert.deepEqual([asked.reason, asked.has_room_code_token_support], ['room_code', true]);
  assert.equal((await teacher.enter({ challenge, identity, room_code: '1234' })).reason, 'room_code');
  assert.equal((await teacher.ask('get_list')).reason, 'unauthenticated');

  const accepted = await teacher.enter({ challenge, identity, issue_room_code_token: true, room_code: '4711' });
  assert.deepEqual([accepted.success, accepted.id], [true, teacher.id]);
  box.door.asksForSignature = false;
  const again = await client('teacher').enter({ room_code_token: accepted.room_code_token });
  assert.equal(again.success, true);
  assert.ok(!JSON.stringify(box.log).includes(String(accepted.room_code_token)));
});

test('a share goes the way that clients rely on, and its colour arrives', async () => {
  const teacher = await enter('teacher');
  await teacher.ask('set_config', { resolution: '720', stream: 'webrtc' });
  teacher.heard = [];
  const id = await share(teacher, [200, 40, 90]);
  assert.deepEqual(
    teacher.heard.filter((name) => !name.startsWith('webrtc')),
    ['state display_list', 'display_stream?', 'start_stream', 'state display_list'],
  );
  assert.equal(teacher.last('start_stream').resolution, '720');

  const receiver = box.room.receivers.get(id);
  const frame = receiver?.lastFrame;
  assert.ok(frame);
  assert.equal(frame.height, 720);
  const distance = colourOf(frame).map((value, index) => Math.abs(value - ([200, 40, 90][index] ?? 0)));
  assert.ok(Math.max(...distance) < 25, String(colourOf(frame)));

  await teacher.ask('stream_stats_subscribe', { display_id: id });
  const { stats } = await until(() => teacher.last('stream_stats'));
  // Don't check an upper limit: on a busy computer, the pauses between the pictures are longer.
  assert.ok(stats.label === 'video' && stats.mean > 0.02, JSON.stringify(stats));

  teacher.heard = [];
  await teacher.ask('display_none', { screens: [1, 2, 3, 4], version: 2 });
  assert.deepEqual(teacher.heard, ['state display_list', 'stop_stream', 'display_none?']);
  assert.deepEqual(teacher.displays, []);
});

test('a paused picture stands still, also in a screenshot, and privacy keeps it from being taken', async () => {
  const teacher = await enter('teacher');
  const display_id = await share(teacher, [0, 0, 0]);
  await teacher.ask('stream_freeze', { delay: 0, display_id, freeze: true });
  assert.equal(teacher.displays[0]?.data.frozen, true);
  const picture = box.room.pictures.get(display_id);
  const receiver = box.room.receivers.get(display_id);
  const before = receiver?.frames ?? 0;
  await until(() => (receiver?.frames ?? 0) > before);
  assert.equal(box.room.pictures.get(display_id), picture);

  const { data_uri } = await teacher.ask('get_screenshot', { delay: 0, display_id, version: 4 });
  assert.match(data_uri as string, /^data:image\/png;base64,iVBOR/);
  await teacher.ask('set_privacy_mode', { display_id, privacy_mode: true, version: 2 });
  const colleague = await enter('colleague');
  assert.equal((await colleague.ask('get_screenshot', { delay: 0, display_id, version: 4 })).reason, 'private');
});

test('a preview takes no screen from the class until it is accepted', async () => {
  const teacher = await enter('teacher');
  const student = await enter('student');
  await share(teacher, [0, 0, 0]);
  const ask = () => teacher.ask('display_stream', { hidden: true, id: student.id, version: 3 });
  const shown = () => teacher.displays.map(({ data, screens }) => [screens.length, data.hidden]);

  await ask();
  assert.deepEqual(shown(), [
    [4, false],
    [4, true],
  ]);
  await teacher.ask('display_none', { screens: [1, 2, 3, 4], version: 2 });
  assert.deepEqual(shown(), [[4, false]]);

  await ask();
  const preview = teacher.displays[1];
  assert.ok(preview);
  await until(() => student.last('start_stream'));
  await student.stream(preview.id, [250, 250, 250]);
  await until(() => teacher.displays[1]?.data.ready);
  const response = await fetch(String(preview.data.preview_url));
  const { value } = (await response.body?.getReader().read()) ?? {};
  assert.match(Buffer.from(value ?? []).toString('latin1'), /image\/png/);

  await teacher.ask('stream_move', { destination_slot: 2, display_id: preview.id });
  await teacher.ask('stream_hide', { display_id: preview.id, hidden: false });
  assert.deepEqual(
    teacher.displays.map(({ screens }) => screens),
    [[1], [2]],
  );
});

test('students do what they were given, and presenters what the lock leaves them', async () => {
  const teacher = await enter('teacher');
  const student = await enter('student');
  const ask = async (one: Client, name: string, data: object = {}) => {
    const { reason } = await one.ask(name, data);
    return reason as string | undefined;
  };
  const shareOwn = (one: Client, screens?: number[]) => ask(one, 'display_stream', { id: one.id, screens, version: 3 });

  assert.equal(await shareOwn(student), 'permission');
  assert.equal(await ask(student, 'kick'), 'permission');
  await student.ask('control_request');
  assert.equal(teacher.state.control_requests, 1);
  await teacher.ask('control_grant', { id: student.id, screens: [3], version: 2 });
  assert.deepEqual([student.state.control_id, student.state.control_requests], [student.id, 0]);
  assert.equal(await shareOwn(student, [2]), 'permission');
  assert.equal(await shareOwn(student), undefined);
  assert.deepEqual(student.displays[0]?.screens, [3]);

  await shareOwn(teacher, [1]);
  const colleague = await enter('colleague');
  box.room.set({ presenter_lock: true });
  assert.equal(await ask(colleague, 'display_none', { screens: [1], version: 2 }), 'permission');
  assert.equal(await ask(colleague, 'display_none', { version: 2 }), undefined);
  assert.deepEqual(
    colleague.displays.map(({ screens }) => screens),
    [[1]],
  );

  await teacher.ask('kick');
  await until(() => student.last('kicked'));
  assert.deepEqual([...box.room.devices.keys()].sort(), [teacher.id, colleague.id].sort());
});

test('a share outlives a gap in the link, but not a power cut', async () => {
  const teacher = await enter('teacher');
  const display_id = await share(teacher, [0, 0, 0]);
  teacher.state = {};
  box.dropLinks();
  await teacher.next('disconnect');
  await teacher.enter();
  await until(() => teacher.state.display_list);
  assert.equal(teacher.displays[0]?.id, display_id);

  const { url } = box;
  await Promise.all([teacher.next('disconnect'), box.restart()]);
  await teacher.enter();
  await until(() => teacher.displays.length === 0);
  assert.equal(box.url, url);
});

test('a port check counts the ports that a device reaches', async () => {
  const teacher = await enter('teacher');
  await teacher.ask('display_stream', { id: teacher.id, stream: 'port-check', version: 3 });
  const { overridden_stream, port_check_ports_tcp: ports } = await until(() => teacher.last('start_stream'));
  assert.equal(overridden_stream, 'port-check');
  const port = ports[1] as number;
  const results = () => teacher.displays[0]?.data.port_check_results as Record<number, { value: boolean }>;
  assert.equal(results()[port]?.value, false);
  connect(port, new URL(box.url).hostname).resume();
  await until(() => results()[port]?.value);
});

test('a request that isn’t written as agreed is refused', async () => {
  assert.equal((await client('teacher').enter({ token: undefined })).remark, 'token: string expected');
  const teacher = await enter('teacher');
  const remark = async (data: object) => (await teacher.ask('display_none', data)).remark as string;
  assert.equal(await remark({}), 'version: number expected');
  assert.equal(await remark({ screens: null, version: 2 }), 'screens: list expected');
  assert.equal(await remark({ screen: 1, version: 2 }), 'screen: nothing expected');
});

test('trouble comes on demand, and an old box knows less', async () => {
  box.reset({ profile: 'old' });
  const teacher = await enter('teacher');
  const reason = async (name: string, data: object = {}) => (await teacher.ask(name, data)).reason as string;
  assert.equal(await reason('display_stream', { id: teacher.id, version: 3 }), 'parameters');
  assert.equal(await reason('timer_adjust', { adjust_ms: 1000 }), 'parameters');
  box.faults = { display_stream: { refuse: 'later' } };
  assert.equal(await reason('display_stream', { id: teacher.id, version: 1 }), 'later');
});

test('only who has asked sees the answers, on every device of theirs; the last answer counts', async () => {
  const teacher = await enter('teacher');
  const student = await enter('student');
  const question = { answers: [{ correct: true }, { correct: false }], time_limit: 60, type: 'yes_no' };
  const start = { delay: 0, questions: [question], type: 'instant', version: 2 };
  assert.equal((await teacher.ask('poll_start', start)).success, true);
  assert.equal((await teacher.ask('poll_start', start)).reason, 'later');
  await until(() => student.state.question);
  assert.equal((await student.ask('poll_respond', { answer: 2 })).reason, 'parameters');
  for (const answer of [1, 0]) await student.ask('poll_respond', { answer });

  const [again, colleague] = [await enter('teacher'), await enter('colleague')];
  const { questions, responders } = again.state.instant_poll as any;
  assert.deepEqual(questions, [question]);
  assert.deepEqual(
    responders.map(({ name, responses: [{ answer }] }: any) => [name, answer]),
    [['student', 0]],
  );
  assert.equal('responders' in (colleague.state.instant_poll as object), false);
  assert.equal(colleague.state.question, null);
  await teacher.ask('poll_stop', { type: 'instant' });
  await until(() => student.state.question === null);
});

test('a countdown sounds its alert, repeats, and leaves the display', async ({ mock }) => {
  mock.timers.enable({ apis: ['setTimeout'] });
  const data = { alert_seconds: 5, audio_alert: true, repeats: 1, seconds: 60, title: '' };
  const device = box.enter({ name: 'Dana', presenter: true });
  await box.act(device, 'display_widget', { config: { type: 'timer', data } });
  const phase = () => box.room.displays.map(({ data: { ending, playing } }) => ({ ending, playing }));
  for (const [seconds, ending] of [
    [59, false],
    [1, true],
    [5, false],
    [60, true],
  ] as const) {
    mock.timers.tick(seconds * 1000);
    assert.deepEqual(phase(), [{ ending, playing: true }]);
  }
  mock.timers.tick(5000);
  assert.deepEqual(phase(), []);
});
