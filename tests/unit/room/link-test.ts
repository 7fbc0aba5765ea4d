import { settled } from '@ember/test-helpers';
import { setupTest } from 'ember-qunit';
import { module, test } from 'qunit';
import type Room from 'duru/models/room.ts';
import type ConnectedDevicesService from 'duru/services/connected-devices/index.ts';
import type { InstantPoll } from 'duru/services/socket/index.ts';
import { logCopy } from 'duru/services/socket/log-copy.ts';
import RelaySocket from 'duru/services/socket/relay.ts';
import { BoxLink, enterRoom, stream } from '../../room.ts';

const turn = () => new Promise((resolve) => setTimeout(resolve, 5));

module('The link to a room', function (hooks) {
  setupTest(hooks);

  test('each request is settled by its own reply, whatever comes between', async function (assert) {
    const { box, socket } = enterRoom(this.owner);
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
    const { box, socket } = enterRoom(this.owner);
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
    const { box, socket } = enterRoom(this.owner);
    socket.on('stop_stream', () => assert.step('stopped'));
    box.say('stop_stream', () => assert.step('confirmed'));
    box.say('stop_stream', {}, 'neither this');
    assert.verifySteps(['confirmed', 'stopped', 'stopped']);
  });

  test('an error of the relay counts as a refusal of the user only until it knows the user', function (assert) {
    const { socket } = enterRoom(this.owner);
    const client = new BoxLink();
    const relay = new RelaySocket(() => client, socket, '1');
    relay.on('refused', () => assert.step('refused'));
    client.say('connect');
    for (const type of ['error', 'client_identified', 'error']) {
      client.say('message', { message: { type }, source: 'relay' });
      assert.step(type);
    }
    assert.verifySteps(['refused', 'error', 'client_identified', 'error']);
  });

  test('a box gets the proxy login only where the school passes it on', async function (assert) {
    const { box, socket } = enterRoom(this.owner);
    box.agrees = true;
    const login = { proxy_password: 'hunter2', proxy_username: 'ada' };
    for (const isWanted of [false, true]) {
      socket.session.write('organisation', { id: '1', enable_proxy_passthrough: isWanted });
      await socket.setConfig({ quality: 'high', ...login });
    }
    const [plain = {}, passed = {}] = box.requests('set_config');
    assert.notOk('proxy_password' in plain || 'proxy_username' in plain);
    assert.propContains(passed, login);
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
    const { box, socket } = enterRoom(this.owner);
    box.push({ portrait_mode: 'yes', student_lock: true, quadrants: null, unheard_of: 1 });
    assert.deepEqual([socket.portraitMode, socket.studentLock, socket.quadrants], [false, true, false]);
    box.push({ control_requests: 'many', presenter_lock: true });
    assert.strictEqual(socket.controlRequests, 0);
    assert.true(socket.presenterLock);
    for (const push of [null, 7, [], 'text']) box.say('state', push);
    assert.true(socket.presenterLock);
  });

  test('one odd value or record costs neither its display nor the others', function (assert) {
    const { box, socket } = enterRoom(this.owner);
    const { data: _, ...bare } = stream('bare', 'ben');
    const numbered = { ...stream('', 'me', { position: '7', volume: 'loud' }), id: 5, screens: ['2'] };
    box.push({ display_list: [null, { type: 'stream' }, { ...bare, client: null, screens: undefined }, numbered] });
    assert.deepEqual(
      socket.displays.map(({ data, id, screens }) => [id, screens, data.position, data.volume]),
      [
        ['bare', [1], undefined, undefined],
        ['5', [2], 7, undefined],
      ],
    );
    box.push({ display_list: null });
    assert.true(socket.receivedDisplays, 'nothing is shown, and nobody waits for a list');
  });

  test('what protects somebody does so with an odd value, too', function (assert) {
    const { box, socket } = enterRoom(this.owner, { features: { set_privacy_mode: [2] } });
    const cases: [value: unknown, protects: boolean][] = [
      [null, false],
      [false, false],
      [true, true],
      ['true', true],
      [1, true],
      ['', true],
      [{}, true],
    ];
    for (const [value, protects] of cases) {
      const secret = stream('b', 'ben', { privacy_mode: value, ready: true });
      box.push({ display_list: [stream('a', 'me', { hidden: value }), secret], privacy_mode: value });
      const { hidden, privacyMode } = socket;
      const maySeeBen = socket.screenshotAvailable > 0;
      assert.deepEqual([hidden, privacyMode, !maySeeBen], [protects, protects, protects], JSON.stringify(value));
    }
  });

  test('the pushes raise what has changed for this client', function (assert) {
    const { box, socket } = enterRoom(this.owner);
    const raise = (name: 'lost_control' | 'my_display_stopped' | 'my_display_unhidden' | 'usb_access_lost') =>
      socket.on(name, () => assert.step(name));
    (['lost_control', 'my_display_stopped', 'my_display_unhidden', 'usb_access_lost'] as const).forEach(raise);
    socket.on('content_shared', (kind, name) => assert.step(`${kind} ${name}`));

    box.push({ control_id: 'me', usb_access: { session_id: 'other' } });
    box.push({ control_id: 'other', usb_access: null });
    assert.verifySteps(['lost_control']);

    box.push({ display_list: [stream('a', 'me', { hidden: true })] });
    box.push({ display_list: [stream('a', 'me')] });
    box.push({ display_list: [stream('b', 'other')] });
    assert.verifySteps(['my_display_unhidden', 'my_display_stopped']);

    const shared = (link: string) => ({
      link_v2: { id: 'x', link, name: 'Ben' },
      message: { message: link, name: 'Ben' },
    });
    box.push(shared('one'));
    box.push(shared('one'));
    assert.verifySteps([], 'the first has been there before');
    box.push(shared('two'));
    assert.verifySteps(['link Ben', 'message Ben']);
  });

  test('a wait ends with the push that decides it', async function (assert) {
    const { box, socket } = enterRoom(this.owner);
    await assert.rejects(socket.waitForStreamReady('me'), /displayNotReady/);
    box.push({ display_list: [stream('a', 'me')] });
    const ready = socket.waitForStreamReady('me');
    box.push({ display_list: [stream('a', 'me', { ready: true })] });
    assert.strictEqual((await ready).id, 'a');

    box.push({ transferring: true });
    const free = socket.readyToDisplay().then(() => assert.step('free'));
    await turn();
    assert.verifySteps([]);
    box.push({ transferring: false });
    await free;
    assert.verifySteps(['free']);

    box.push({ transferring: true });
    const late = socket.readyToDisplay();
    socket.clearState();
    box.push({ transferring: false });
    await assert.rejects(late, /the link has gone/, 'what was meant for one room does not appear in the next');
    await settled();
  });

  test('whoever leaves before the link has begun is in no room', async function (assert) {
    const { socket } = enterRoom(this.owner);
    socket.disconnect();
    socket.connect();
    assert.true(socket.isConnecting);
    socket.disconnect();
    assert.true(socket.isDisconnected);
    await settled();
  });

  test('the devices of a room stay behind in it', function (assert) {
    const { box, socket } = enterRoom(this.owner, { isPresenter: true });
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

  test('the answers of a class wait for its teacher, but not for the next lesson', function (assert) {
    const { socket } = enterRoom(this.owner);
    const { now } = Date;
    const cases: [when: string, minutes: number, room: string, isKept: boolean][] = [
      ['after a look at the inbox', 4, '1', true],
      ['an hour later', 60, '1', false],
      ['in another room', 0, '2', false],
    ];
    for (const [when, minutes, id, isKept] of cases) {
      socket.enter({ id: '1' } as Room);
      socket.lastPoll = {} as InstantPoll;
      socket.disconnect();
      Date.now = () => now() + minutes * 60_000;
      socket.enter({ id } as Room);
      Date.now = now;
      assert.strictEqual(socket.lastPoll !== null, isKept, when);
    }
  });

  test('the computer may sleep once the room is left, even while the link is lost', async function (assert) {
    const { box, socket } = enterRoom(this.owner);
    const insomnia = { start: () => assert.step('awake'), stop: () => assert.step('asleep') };
    Object.assign(socket.platform, { insomnia });
    box.push({ display_list: [{ ...stream('a', 'me'), type: 'widget' }] });
    socket.clearState();
    Object.assign(socket, { socket: null });
    assert.verifySteps(['awake'], 'the clock goes on when the link comes back');
    socket.disconnect();
    await settled();
    assert.verifySteps(['asleep']);
  });

  test('the versions of requests follow the box', async function (assert) {
    const quadrants = { set_quadrants: [1] };
    const cases: [request: string, features: Record<string, number[]>, version: number][] = [
      ['display_none', {}, 1],
      ['display_none', quadrants, 2],
      ['get_screenshot', {}, 1],
      ['get_screenshot', quadrants, 3],
      ['get_screenshot', { ...quadrants, get_screenshot: [4] }, 4],
    ];
    for (const [request, features, version] of cases) {
      const { box, socket } = enterRoom(this.owner, { features });
      box.agrees = true;
      await (request === 'display_none' ? socket.displayNone([1]) : socket.getScreenshot(0, 'a', 1));
      assert.strictEqual(box.requests(request)[0]?.version, version, `${request} ${JSON.stringify(features)}`);
    }
  });

  test('a push takes effect in one order, whatever its own', function (assert) {
    const { box, socket } = enterRoom(this.owner);
    const events = ['room_access_mode_changed', 'control_id_changed', 'display_list', 'emergency'] as const;
    for (const name of events) socket.on(name, () => assert.step(`${name}, signage lock ${socket.signageLock}`));
    box.push({ signage_lock: true, emergency: null, display_list: [], control_id: 'a', access_mode: 'open' });
    assert.verifySteps(events.map((name) => `${name}, signage lock false`));
    assert.true(socket.signageLock);
  });

  test('a setting comes with its default and the time that is left', function (assert) {
    const { box, socket } = enterRoom(this.owner);
    const setting = () => [socket.accessMode, socket.accessModeDefault, socket.accessModeTimeout];
    box.push({ access_mode: 'open', access_mode_default: 'code', access_mode_timeout: 60 });
    assert.deepEqual(setting(), ['open', 'code', 60]);
    box.push({ access_mode: 'code' });
    assert.deepEqual(setting(), ['code', 'normal', null]);
  });

  test('who may stop what a display shows', function (assert) {
    const shown = (device: string, presenter: boolean, data?: object) => {
      const display = stream('a', device, data);
      return { ...display, client: { ...display.client, presenter } };
    };
    const mine = shown('me', false);
    const mineByAnother = shown('other', true, { streamer: { id: 'me', name: 'Me' } });
    const students = shown('ben', false);
    const colleagues = shown('ada', true);
    const cases: [who: string, isPresenter: boolean, presenter_lock: boolean, display: object, may: boolean][] = [
      ['a student, their own share', false, false, mine, true],
      ['a student, their screen that a presenter shows', false, false, mineByAnother, true],
      ['a student, a neighbour’s share', false, false, students, false],
      ['a presenter, a colleague’s share', true, false, colleagues, true],
      ['a presenter, a colleague’s share behind the lock', true, true, colleagues, false],
      ['a presenter, a student’s share in spite of the lock', true, true, students, true],
      ['a presenter, their own share in spite of the lock', true, true, shown('me', true), true],
    ];
    for (const [who, isPresenter, presenter_lock, display, may] of cases) {
      const { socket } = enterRoom(this.owner, { isPresenter, state: { display_list: [display], presenter_lock } });
      assert.deepEqual([socket.hasStoppableDisplays, socket.stoppable, socket.mayTakeScreen(1)], [may, may, may], who);
    }
  });

  test('guests with the same code stop only what is their own', function (assert) {
    const { socket } = enterRoom(this.owner);
    const guest = { code: 'BLUE-7', id: '7', is_presenter: false, name: 'Ada' };
    Object.defineProperties(socket.currentUser, { guest: { value: guest }, user: { value: null } });
    const ada = { id: 'ada', name: 'Ada', presenter: false, user_id: 'BLUE-7', user_type: 'guest' };
    const cases: [whose: string, client: typeof ada, may: boolean, type?: string][] = [
      ['their own', { ...ada, id: 'me', name: 'Ada …' }, true],
      ['their own, after they have loaded the page anew', ada, true],
      ['another guest’s', { ...ada, name: 'Ben' }, false],
      ['the share of a guest who came by the same link', ada, false, 'stream'],
    ];
    for (const [whose, client, may, type = 'video'] of cases) {
      assert.strictEqual(socket.canStopDisplay({ ...stream('a', 'ada'), client, type }), may, whose);
    }
  });

  test('an open room leaves nobody to give control to', function (assert) {
    const { box, socket } = enterRoom(this.owner);
    socket.session.write('organisation', { id: '1', market: 'education' });
    assert.deepEqual([socket.giveControlEnabled, socket.notInControl], [true, true]);
    box.push({ access_mode: 'open' });
    assert.deepEqual([socket.giveControlEnabled, socket.notInControl], [false, false]);
  });
});
