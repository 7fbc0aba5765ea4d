import { settled } from '@ember/test-helpers';
import { setupTest } from 'ember-qunit';
import { module, test } from 'qunit';
import type ConnectedDevicesService from 'duru/services/connected-devices/index.ts';
import type SocketService from 'duru/services/socket/index.ts';
import { logCopy } from 'duru/services/socket/log-copy.ts';
import { listenForPushes } from 'duru/services/socket/pushes.ts';
import type { DisplayRecord } from 'duru/services/socket/wire.ts';
import BoxLink from './box-link.ts';

const turn = () => new Promise((resolve) => setTimeout(resolve, 5));

function link(this: { owner: { lookup(name: string): unknown } }) {
  const socket = this.owner.lookup('service:socket') as SocketService;
  const box = new BoxLink();
  Object.assign(socket, { id: 'me', socket: box, status: 'connected' });
  listenForPushes(socket, box, (handle) => handle());
  return { box, socket };
}

const stream = (id: string, client: string, data: object = {}): DisplayRecord => ({
  id,
  type: 'stream',
  screens: [1],
  client: { id: client, name: client, presenter: true, user_id: `${client}@x`, user_type: 'user' },
  data,
});

module('The link to a room', function (hooks) {
  setupTest(hooks);

  test('each request is settled by its own reply, whatever comes between', async function (assert) {
    const { box, socket } = link.call(this);
    const requests = Promise.allSettled([socket.hideStream('a', true), socket.hideStream('b', true)]);
    box.say('stream_hide', { request_id: 'nobody', success: true });
    box.answer('stream_hide', { reason: 'later', success: false }, 1);
    box.answer('stream_hide', { number: 1, success: true }, 0);
    assert.deepEqual(await requests, [
      { status: 'fulfilled', value: { number: 1, success: true } },
      { reason: { reason: 'later', success: false }, status: 'rejected' },
    ]);

    const text = socket.hideStream('c', true);
    box.answer('stream_hide', { success: 'true' }, 2);
    await assert.rejects(text, () => true, 'only true itself is a success');
  });

  test('nothing is stored for a box that comes back, and nobody waits for one that has gone', async function (assert) {
    const { box, socket } = link.call(this);
    const waiting = socket.getDevices();
    socket.showShareInstructions = true;
    socket.clearState();
    await assert.rejects(waiting, () => true);
    assert.false(socket.showShareInstructions, 'nobody is told how to share in a room that is out of reach');
    const sent = box.sent.length;
    box.connected = false;
    await assert.rejects(socket.getDevices(), () => true);
    assert.strictEqual(box.sent.length, sent);
  });

  test('a message that only wants to be confirmed is confirmed', function (assert) {
    const { box, socket } = link.call(this);
    socket.on('stop_stream', () => assert.step('stopped'));
    box.say('stop_stream', () => assert.step('confirmed'));
    box.say('stop_stream', {}, 'neither this');
    assert.verifySteps(['confirmed', 'stopped', 'stopped']);
  });

  test('the log keeps neither secrets nor pictures', function (assert) {
    const record = {
      code: 'A1',
      proxy_password: 'hunter2',
      queue: [{ headers: { Authorization: 'Bearer 1' }, url: 'x'.repeat(5000) }, { room_code: '4711' }],
      room_code: '',
      name: 'Ben',
    };
    assert.deepEqual(logCopy(record), {
      code: 'REDACTED',
      proxy_password: 'REDACTED',
      queue: [{ headers: { Authorization: 'REDACTED' }, url: 'TRUNCATED' }, { room_code: 'REDACTED' }],
      room_code: '',
      name: 'Ben',
    });
    assert.strictEqual(record.code, 'A1');
  });

  test('a key of the wrong shape is left out, and the rest of its push counts', function (assert) {
    const { box, socket } = link.call(this);
    box.say('state', { portrait_mode: 'yes', student_lock: true, quadrants: null, unheard_of: 1 });
    assert.deepEqual([socket.portraitMode, socket.studentLock, socket.quadrants], [false, true, false]);
    box.say('state', { display_list: [stream('a', 'me', { volume: 'loud' })], presenter_lock: true });
    assert.strictEqual(socket.displayList, null);
    assert.true(socket.presenterLock);
    for (const push of [null, 7, [], 'text']) box.say('state', push);
    assert.true(socket.presenterLock);
  });

  test('the pushes raise what has changed for this client', function (assert) {
    const { box, socket } = link.call(this);
    const raise = (name: 'lost_control' | 'my_display_stopped' | 'my_display_unhidden' | 'usb_access_lost') =>
      socket.on(name, () => assert.step(name));
    (['lost_control', 'my_display_stopped', 'my_display_unhidden', 'usb_access_lost'] as const).forEach(raise);
    socket.on('content_shared', (kind, name) => assert.step(`${kind} ${name}`));

    box.say('state', { control_id: 'me', usb_access: { session_id: 'other' } });
    box.say('state', { control_id: 'other', usb_access: null });
    assert.verifySteps(['lost_control']);

    box.say('state', { display_list: [stream('a', 'me', { hidden: true })] });
    box.say('state', { display_list: [stream('a', 'me')] });
    box.say('state', { display_list: [stream('b', 'other')] });
    assert.verifySteps(['my_display_unhidden', 'my_display_stopped']);

    const shared = (link: string) => ({
      link_v2: { id: 'x', link, name: 'Ben' },
      message: { message: link, name: 'Ben' },
    });
    box.say('state', shared('one'));
    box.say('state', shared('one'));
    assert.verifySteps([], 'the first has been there before');
    box.say('state', shared('two'));
    assert.verifySteps(['link Ben', 'message Ben']);
  });

  test('a wait ends with the push that decides it', async function (assert) {
    const { box, socket } = link.call(this);
    await assert.rejects(socket.waitForStreamReady('me'), /displayNotReady/);
    box.say('state', { display_list: [stream('a', 'me')] });
    const ready = socket.waitForStreamReady('me');
    box.say('state', { display_list: [stream('a', 'me', { ready: true })] });
    assert.strictEqual((await ready).id, 'a');

    box.say('state', { transferring: true });
    const free = socket.readyToDisplay().then(() => assert.step('free'));
    await turn();
    assert.verifySteps([]);
    box.say('state', { transferring: false });
    await free;
    assert.verifySteps(['free']);

    box.say('state', { transferring: true });
    const late = socket.readyToDisplay();
    socket.clearState();
    box.say('state', { transferring: false });
    await assert.rejects(late, /the link has gone/, 'what was meant for one room does not appear in the next');
    await settled();
  });

  test('the devices of a room stay behind in it', function (assert) {
    const { box, socket } = link.call(this);
    Object.defineProperty(socket.currentUser, 'isPresenter', { value: true });
    const devices = this.owner.lookup('service:connected-devices') as ConnectedDevicesService;
    box.say('device_joined', { device: { id: 'ben', name: 'Ben' } });
    box.say('device_joined', { device: { id: 'ben', name: 'Ben again' } });
    assert.deepEqual(
      devices.deviceInfo.map(({ name }) => name),
      ['Ben'],
    );
    socket.disconnect();
    assert.deepEqual(devices.deviceInfo, []);
  });

  test('the timer runs as long as the box says so, and stays behind in its room', async function (assert) {
    const { box, socket } = link.call(this);
    const { timer } = socket;
    await settled();
    const say = (phase: string) => {
      box.say('state', { timer: { duration: 9000, phase, position: timer.position, remainingTime: 9000 } });
    };
    const ticked = () => new Promise((resolve) => setTimeout(() => resolve(timer.currentTimeRemaining < 9), 70));
    const start = timer.startTimer();
    say('start');
    box.answer('timer_start', { success: true });
    await start;
    assert.true(await ticked());
    say('pause');
    assert.false(await ticked());
    timer.showStopSharingModal = true;
    socket.disconnect();
    assert.false(timer.timing);
    assert.false(timer.showStopSharingModal, 'a yes in the next room would stop what is shown there');
  });

  test('the versions of requests follow the box', async function (assert) {
    const { box, socket } = link.call(this);
    const version = async (features: SocketService['features'], send: () => Promise<unknown>, name: string) => {
      socket.features = features;
      const before = box.sent.length;
      const request = send();
      await turn();
      const message = box.sent.slice(before).find((one) => one.name === name);
      box.answer(name, { success: true }, box.sent.filter((one) => one.name === name).length - 1);
      await request;
      return message?.record.version;
    };
    const quadrants = [{ endpoint: 'set_quadrants', versions: ['1'] }];
    const none = () => socket.displayNone([1]);
    assert.strictEqual(await version([], none, 'display_none'), 1);
    assert.strictEqual(await version(quadrants, none, 'display_none'), 2);
    const screenshot = () => socket.getScreenshot(0, 'a', 1);
    assert.strictEqual(await version([], screenshot, 'get_screenshot'), 1);
    assert.strictEqual(await version(quadrants, screenshot, 'get_screenshot'), 3);
    assert.strictEqual(
      await version([{ endpoint: 'get_screenshot', versions: ['4'] }], screenshot, 'get_screenshot'),
      4,
    );
  });

  test('what somebody may do with a display', function (assert) {
    const { socket } = link.call(this);
    const own = stream('a', 'me');
    const theirs = stream('b', 'other');
    const shown = stream('c', 'other', { streamer: { id: 'me', name: 'me' } });
    socket.displayList = [own, theirs, shown];
    assert.deepEqual(
      [own, theirs, shown].map((display) => socket.displayBelongsToMe(display)),
      [true, false, true],
    );
    assert.deepEqual(
      [own, theirs].map((display) => socket.canStopDisplay(display)),
      [true, false],
    );
    socket.session.write('organisation', { id: '1', market: 'education' });
    assert.true(socket.giveControlEnabled);
    socket.accessMode = 'open';
    assert.false(socket.giveControlEnabled);
    assert.false(socket.notInControl);
  });
});
