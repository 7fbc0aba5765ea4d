/*
 * Sends an applet's requests to the client and compares the answers with what then changes in the
 * box, the backend or the browser. One table of cases drives both tests: the first runs the whole
 * table against an applet with its full record, the second sends the cases that name a needed
 * field after the record has lost those fields, and expects refusals. The cases share one room and
 * run in order, so many rest on what earlier ones left behind: stored values, Ben's request for
 * control, the running share, the timer. Moving, adding or removing a case can therefore break
 * later ones.
 */
import { readFile } from 'node:fs/promises';
import type { Download, Frame, Page } from '@playwright/test';
import type { Backend } from '../../peers/backend/index.ts';
import type { Box, Device } from '../../peers/box/index.ts';
import { ask, openTestApplet, TITLE } from './applets.ts';
import { expect, test } from './client.ts';

/** Everything that a request can have an effect on. */
interface Stage {
  backend: Backend;
  box: Box;
  frame: Frame;
  page: Page;
  /** A student in the room. */
  ben: Device;
  /**
   * The device that the client under test entered with, as opposed to Ben, whom the test moves
   * through the box.
   */
  amira: Device;
  /**
   * Filled by a listener while the cases run, so it is empty until a download begins, and a case
   * that reads it has to be polled.
   */
  downloads: Download[];
  /**
   * Pages that the browser context opened after the listener was set. The first test closes them
   * after the last case.
   */
  opened: Page[];
}

interface Case {
  /**
   * Also names the test step, and its prefix matters: a type that starts with `get-` is asked
   * repeatedly until the answer fits, others are sent once.
   */
  type: string;
  /**
   * A function is for values that exist only while the test runs, such as Ben's id or the address
   * of the box.
   */
  payload?: object | ((stage: Stage) => object);
  /** Without this field in the applet's record, the client refuses the request. */
  needs?: string;
  /** The payload of the answer, if it has one. */
  answer?: object;
  /** Is set if the client must answer that the request has failed. */
  fails?: true;
  /**
   * Prepares the room before the payload is built. Only the first test calls it, and waits for its
   * result.
   */
  before?: (stage: Stage) => unknown;
  /** The effect of the request: a function that reads what changes, and the new value. */
  effect?: [look: (stage: Stage) => unknown, becomes: unknown];
}

/** The test goes on after a failed request, so that the others are checked, too. */
const check = expect.configure({ soft: true });

/**
 * Plain text instead of a real picture, so that the downloaded file can be compared as a string.
 */
const PICTURE = Buffer.from('a picture');
const DATA_URL = `data:image/jpeg;base64,${PICTURE.toString('base64')}`;

/**
 * Reads the state anew at each call, so that polling sees changes. The time runs on meanwhile:
 * 300,000 ms plus an adjustment of 600,000 ms is a little less than 900,000 ms after a start, so
 * that case asks for more than 800,000 and not for an exact number.
 */
const timer = ({ box }: Stage) => box.room.fullState.timer as Record<string, unknown>;
const showsHeader = ({ page }: Stage) => page.getByText('Announcements', { exact: true }).isVisible();
/**
 * Is undefined while nothing is on a display, hence the optional access in the cases that use it.
 */
const stream = ({ box }: Stage) => box.room.displays[0]?.data;
const device = ({ ben }: Stage) => ({ device_id: ben.id });

const sharing = { needs: 'enable_screen_share_control' };
const control = { needs: 'enable_student_control' };
const storage = { needs: 'enable_client_storage' };
/**
 * The cases spread this object and replace single fields, so the shared value and the user's own
 * value are stored under the same key.
 */
const list = { key: 'list', value: [1, { two: null }] };

const CASES: Case[] = [
  {
    type: 'get-client-ip',
    needs: 'enable_client_ip_discovery',
    answer: { client_ip: expect.stringMatching(/^[\d.]+$/) },
  },
  { type: 'get-client-token', needs: 'enable_client_token', answer: { token: expect.any(String) } },
  { type: 'get-user-name', needs: 'enable_client_user_name', answer: { user_name: 'Amira Stone' } },
  {
    type: 'get-platform-info',
    needs: 'enable_platform_info',
    answer: { hasMultipleMonitors: 'unknown_not_native', locale: 'en-gb', screenWidth: 1280, wrapper: 'browser' },
  },
  {
    type: 'open-in-browser',
    needs: 'enable_open_in_browser',
    // The new page is recognised by its path alone, because the address of the box is known only
    // at run time.
    payload: ({ box }) => ({ url: `${box.url}/page/kit.js` }),
    effect: [({ opened }) => opened.map((page) => new URL(page.url()).pathname), ['/page/kit.js']],
  },
  { type: 'open-in-browser', needs: 'enable_open_in_browser', payload: { url: 'javascript:alert(1)' }, fails: true },
  {
    type: 'send-client-event',
    needs: 'enable_client_events',
    payload: { data: { colour: 'red' }, name: 'chosen' },
    effect: [({ backend }) => JSON.stringify(backend.log.entries).includes('"name":"chosen"'), true],
  },
  {
    type: 'download-image',
    needs: 'enable_downloads_images',
    payload: { dataUrl: DATA_URL },
    effect: [
      async ({ downloads }) => downloads[0] && (await readFile(await downloads[0].path())).toString(),
      'a picture',
    ],
  },
  {
    type: 'download-image',
    needs: 'enable_downloads_images',
    // An ordinary address instead of a data URL, which the client must refuse.
    payload: ({ box }) => ({ dataUrl: box.url }),
    fails: true,
  },

  { type: 'set-client-storage', ...storage, payload: list },
  { type: 'get-client-storage', ...storage, payload: list, answer: { value: list.value } },
  { type: 'get-client-storage', ...storage, payload: { ...list, byUser: true }, answer: {} },
  { type: 'set-client-storage', ...storage, payload: { ...list, byUser: true, value: 'mine' } },
  { type: 'get-client-storage', ...storage, payload: { ...list, byUser: true }, answer: { value: 'mine' } },
  { type: 'set-client-storage', ...storage, payload: { ...list, value: null } },
  { type: 'get-client-storage', ...storage, payload: list, answer: { value: undefined } },

  {
    type: 'get-client-room-access-mode',
    needs: 'enable_client_room_access_mode',
    answer: { accessMode: 'normal' },
  },
  { type: 'get-room-student-lock', needs: 'enable_get_room_student_lock', answer: { studentLock: false } },
  { type: 'get-client-signage-lock', needs: 'enable_client_signage_lock', answer: { signageLock: false } },

  {
    type: 'get-room-devices',
    ...control,
    answer: { devices: [{ control_requested: true, has_control: false, is_presenter: false, name: 'Ben' }] },
    // The answer lists Ben with `control_requested: true` only because he asks here. The next case
    // cancels this same request.
    before: ({ ben, box }) => box.act(ben, 'control_request'),
  },
  {
    type: 'cancel-control',
    ...control,
    payload: device,
    effect: [({ ben }) => ben.controlRequestedAt, undefined],
  },
  {
    type: 'grant-control',
    ...control,
    payload: device,
    effect: [({ ben, box }) => Object.keys(box.room.state.control_list).includes(ben.id), true],
  },
  { type: 'get-control-status', ...control, answer: { control_screens: [], in_control: false } },
  { type: 'revoke-control', ...control, effect: [({ box }) => box.room.state.control_list, {}] },
  // Amira is a presenter and needs no control. The client answers without asking the box.
  { type: 'request-control', ...control },

  { type: 'stop-screen-share', ...sharing, payload: {}, fails: true },
  {
    type: 'share-screen',
    ...control,
    payload: device,
    effect: [({ ben, box }) => box.room.displays.map((display) => box.room.streamerOf(display) === ben.id), [true]],
  },
  { type: 'pause-screen-share', ...sharing, payload: device, effect: [(stage) => stream(stage)?.frozen, true] },
  { type: 'resume-screen-share', ...sharing, payload: device, effect: [(stage) => stream(stage)?.frozen, false] },
  {
    type: 'get-display-state',
    ...sharing,
    answer: { displays: [{ is_local: false, kind: 'stream', source: 'screen' }] },
  },
  { type: 'stop-screen-share', ...sharing, payload: device, effect: [({ box }) => box.room.displays, []] },
  {
    type: 'stop-play-content',
    needs: 'enable_play_content_control',
    payload: {},
    // Puts a video on the display directly in the box, then waits until the client itself reports
    // it. Without the wait, the request to stop could arrive before the client knows that anything
    // is playing.
    before: async ({ amira, box, frame }) => {
      box.room.add('video', amira, [1], {});
      box.room.pushDisplays();
      await expect.poll(async () => JSON.stringify(await ask(frame, 'get-display-state'))).toContain('play-content');
    },
    effect: [({ box }) => box.room.displays, []],
  },

  { type: 'toggle-client-timer-controls', effect: [(stage) => timer(stage).visible, true] },
  { type: 'hide-timer', answer: { timer_panel_visible: false }, effect: [(stage) => timer(stage).visible, false] },
  { type: 'show-timer', answer: { timer_panel_visible: true }, effect: [(stage) => timer(stage).visible, true] },
  {
    type: 'set-timer-position',
    payload: { position: 'bottom_right' },
    answer: {},
    effect: [(stage) => timer(stage).position, 'bottom_right'],
  },
  { type: 'start-timer', answer: {}, effect: [(stage) => timer(stage).phase, 'start'] },
  { type: 'pause-timer', answer: {}, effect: [(stage) => timer(stage).phase, 'pause'] },
  {
    type: 'adjust-timer',
    payload: { ms: 600_000 },
    answer: {},
    effect: [(stage) => Number(timer(stage).remainingTime) > 800_000, true],
  },
  { type: 'stop-timer', answer: {}, effect: [(stage) => timer(stage).remainingTime, 300_000] },
  { type: 'get-client-timer-status', answer: { duration: 300_000, phase: 'prestart', position: 'bottom_right' } },

  { type: 'set-client-view-mode', payload: { mode: 'focused' }, effect: [showsHeader, false] },
  { type: 'set-client-view-mode', payload: { mode: 'primary-header-only' }, effect: [showsHeader, true] },
  { type: 'get-client-applet-visibility', needs: 'enable_client_view_mode', answer: { visible: true } },
  {
    type: 'set-client-can-leave-room',
    needs: 'enable_client_can_leave_room',
    payload: { canLeaveRoom: false },
    effect: [({ page }) => page.getByRole('button', { description: 'Room List' }).count(), 0],
  },
  { type: 'set-client-captions', needs: 'enable_client_captions', payload: { captions: ['One', 'Two'] } },
  { type: 'navigate-home', effect: [({ page }) => page.getByText('Two', { exact: true }).isVisible(), true] },

  {
    type: 'start-screen-share',
    ...sharing,
    payload: { source: 'screen' },
    effect: [(stage) => stream(stage)?.ready, true],
  },
];

test('the client answers each request of an applet, and does what it asks for', async ({ page, backend, box }) => {
  const frame = await openTestApplet(page, box);
  // Must be read before Ben enters, while the client's own device is the only one expected in the
  // room.
  const [amira] = [...box.room.devices.values()];
  if (!amira) throw new Error('nobody is here');
  const ben = box.enter({ name: 'Ben', presenter: false });
  const stage: Stage = { amira, backend, ben, box, downloads: [], frame, opened: [], page };
  // Both listeners are set before the first case, since events that come earlier would be lost.
  page.on('download', (download) => stage.downloads.push(download));
  page.context().on('page', (opened) => stage.opened.push(opened));

  for (const { answer, before, effect, fails, payload, type } of CASES) {
    await test.step(type, async () => {
      await before?.(stage);
      const message = typeof payload === 'function' ? payload(stage) : payload;
      // A case without `answer` expects `response` to be undefined, while an empty object counts
      // as an answer and still demands a response with a payload. Only reading requests may be
      // polled below, as repeating another one would repeat its effect.
      const acknowledged = { response: answer && { payload: answer }, success: !fails };
      // The client may have to hear of a change from the box first.
      if (type.startsWith('get-')) await check.poll(() => ask(frame, type, message)).toMatchObject(acknowledged);
      else check(await ask(frame, type, message)).toMatchObject(acknowledged);
      // Polled because the effect may reach the box or the page later than the answer reaches the
      // applet. A case without an effect is checked by its answer alone.
      if (effect) await check.poll(() => effect[0](stage), { message: type }).toEqual(effect[1]);
    });
  }
  for (const opened of stage.opened) await opened.close();

  // The applet's page ends before it can get the answer.
  await ask(frame, 'stop-applet').catch(() => {});
  expect(box.room.state.activeApplet).toBeNull();
  await expect(page.locator(TITLE)).toHaveCount(0);
});

test('an applet without rights gets refusals, and nothing leaves the client', async ({ page, backend, box }) => {
  const frame = await openTestApplet(page, box);
  const { activeApplet } = box.room.state;
  if (!activeApplet) throw new Error('no applet runs');
  const { client_url, id, name } = activeApplet.applet_config;
  // Keeps only three fields of the applet's record, so none of the fields that the cases name in
  // `needs` is left. The applet itself runs on in the same frame.
  box.room.set({ activeApplet: { ...activeApplet, applet_config: { client_url, id, name } } });
  // The client learns of the new record with a delay. Until a request is refused, the loop below
  // could still meet the old rights.
  await expect.poll(async () => (await ask(frame, 'get-user-name')).success).toBe(false);

  const ben = box.enter({ name: 'Ben', presenter: false });
  // Holds only what the payload functions of these cases read. `before` and `effect` are not
  // called here, so a payload that used another field, such as `frame`, would find it undefined.
  const stage = { backend, ben, box, page } as Stage;
  // These requests leave out what the client sends by itself: it asks for news, and reports how it is used.
  const sent = () => [...box.requests, ...backend.log.requests.filter((request) => !/^GET|mixpanel/.test(request))];
  // A copy of both lists, taken after Ben's entry and the first refusal, so that only the requests
  // below can make a difference.
  const before = sent();
  for (const { needs, payload, type } of CASES) {
    // Cases without a needed field would succeed even with the reduced record.
    if (!needs) continue;
    const ack = await ask(frame, type, typeof payload === 'function' ? payload(stage) : payload);
    expect(ack, type).toMatchObject({ response: undefined, success: false });
  }
  // This request is acknowledged as a success, and its failure is told inside the payload. That
  // doesn't fit the pattern of the loop, so it is checked by itself.
  const picture = { dataUrl: DATA_URL, destination: 'one-drive' };
  expect(await ask(frame, 'export-to-cloud', picture)).toMatchObject({
    response: { payload: { failureReason: 'error', message: '', success: false } },
    success: true,
  });
  expect(sent()).toEqual(before);
});
