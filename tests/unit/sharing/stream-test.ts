/*
 * Checks the rules that shape a share: the text of the connection's description, size and frame
 * rate, the source that an order allows, the camera's constraints, and how pictures are sent. Pure
 * functions get plain strings and arrays. The stream service is looked up anew in each test that
 * needs it and driven through its socket, whose displayList plays the part of the box's news. In
 * those tests the list has to be set before the sources are read, because the result depends on
 * it.
 */
import { setupTest } from 'ember-qunit';
import { module, test } from 'qunit';
import { captureCamera } from 'duru/components/sharing/webrtc-bridge/capture.ts';
import type WebrtcBridge from 'duru/components/sharing/webrtc-bridge/index.gts';
import { rewriteAnswer, rewriteOffer } from 'duru/components/sharing/webrtc-bridge/sdp.ts';
import { moveIntoChunks, playQueue, type QueueItem } from 'duru/services/socket/display-video.ts';
import { ANY_WINDOW } from 'duru/services/platform/capture.ts';
import type { DisplayRecord } from 'duru/services/socket/index.ts';
import type StreamService from 'duru/services/stream/index.ts';
import Share from 'duru/services/stream/share.ts';

/**
 * Session descriptions end their lines with CRLF, and a last empty string gives the text its final
 * line break.
 */
const lines = (...text: string[]) => text.join('\r\n');

module('What a share is made of', function (hooks) {
  setupTest(hooks);

  test('the limits of the encoder stand in the answer that this browser applies', function (assert) {
    const limits = 'x-google-max-quantization=50;x-google-min-bitrate=0;x-google-start-bitrate=3000';
    const opus = 'a=fmtp:111 minptime=10;useinbandfec=1';
    // Format 96 has no fmtp line, so it gets one after its feedback line; 97 has one, and the
    // limits are appended to it. The audio line stays as it is. The arguments 50 and 3000 reappear
    // as the highest quantization and the start bitrate.
    assert.strictEqual(
      rewriteAnswer(lines(opus, 'a=rtcp-fb:96 nack pli', 'a=fmtp:97 apt=96', ''), 50, 3000),
      lines(opus, 'a=rtcp-fb:96 nack pli', `a=fmtp:96 ${limits}`, `a=fmtp:97 apt=96;${limits}`, ''),
    );
    // The phrase stands there twice to show that the first occurrence alone is extended.
    assert.strictEqual(
      rewriteOffer('useinbandfec=1 useinbandfec=1'),
      'useinbandfec=1; stereo=1; sprop-stereo=1; maxaveragebitrate=128000 useinbandfec=1',
    );
  });

  test('the box decides how a stream looks, within what this browser can do', function (assert) {
    const stream = this.owner.lookup('service:stream') as StreamService;
    const { platform, session, socket } = stream;
    platform.browserNativePlatform = 'windows';
    // The settings are strings, while the targets come out as numbers: 720 lines give 1280 by 720.
    session.write('config', { frame_rate: '15', quality: 'high', resolution: '720' });
    assert.deepEqual([stream.targetWidth, stream.targetHeight, stream.targetFrameRate], [1280, 720, 15]);
    socket.streamOrder = { frame_rate: '30', resolution: '2160' };
    Object.assign(socket, { status: 'connected', features: [] });
    // With no features listed, the ordered resolution is ignored and 720 stays, but the ordered
    // frame rate of 30 already replaces 15.
    assert.deepEqual([stream.resolution, stream.targetFrameRate], ['720', 30], 'an old box');
    socket.features = [{ endpoint: 'display_widget', versions: ['2'] }];
    // Now the order for 2160 counts, yet it is cut to 1080.
    assert.strictEqual(stream.resolution, '1080');
    assert.strictEqual(stream.getTargetQualityStartingAdaptiveBitrate('480'), 4000 / 3);
    socket.webrtcCodec = 'av1';
    assert.strictEqual(stream.webrtcCodec, null);
  });

  test('a presenter’s order shows no more than the share whose place it takes', function (assert) {
    // The id decides the client: lesson belongs to this device, the others to the presenter. Every
    // record names this device as its streamer, so a display that the presenter has opened still
    // concerns it.
    const display = (id: string, screen: number | number[], data = {}) => {
      const client = { id: id === 'lesson' ? 'me' : 'presenter' };
      return {
        id,
        type: 'stream',
        screens: [screen].flat(),
        client,
        data: { streamer: { id: 'me' }, ...data },
      } as DisplayRecord;
    };
    const paused = display('lesson', 1, { hibernating: true });
    // Each row gives the lists that arrive one after the other and the window that may be shown at
    // the end. Null means that the whole screen is expected, as for a display that takes the place
    // of the earlier screen share or stands beside the paused window.
    const cases: [what: string, lists: DisplayRecord[][], windowId: string | null][] = [
      ['a paused window goes on', [[paused], [display('new', 1)]], 'the window'],
      ['a running window spreads over a paused screen', [[display('new', [1, 2, 3])]], 'the window'],
      ['a running window moves', [[display('new', 2)]], 'the window'],
      ['the box starts the window anew', [[display('lesson', 1)]], 'the window'],
      ['the place of another share', [[paused], [paused, display('new', 2)]], null],
      ['a preview beside a paused window', [[paused], [paused, display('new', 1, { hidden: true })]], null],
      ['a window whose share has ended', [[], [display('new', 1)]], null],
      ['a paused share that a list has left out', [[], [paused], [display('new', 1)]], ANY_WINDOW],
    ];
    const stream = this.owner.lookup('service:stream') as StreamService;
    const { socket, sources } = stream;
    socket.id = 'me';
    for (const [what, lists, windowId] of cases) {
      // Each case starts from the same past: a screen share on screen 3, now paused, and a running
      // window on screen 1. Without the screen share there would be no other share whose place a
      // new display could take.
      socket.displayList = [display('screen', 3)];
      sources.begin(new Share('webrtc'));
      socket.displayList = [display('screen', 3, { hibernating: true }), display('lesson', 1)];
      const share = new Share('webrtc', { kind: 'window', id: 'the window' });
      stream.streamer = share;
      sources.begin(share);
      for (const list of lists) {
        socket.displayList = list;
        // The share ends with its display, before the sources read the list. It isn't set again
        // later, so in the last row the paused display comes back without its share, and the order
        // names ANY_WINDOW instead of the exact window.
        if (!socket.myDisplay) stream.streamer = null;
        sources.readList();
      }
      assert.deepEqual(sources.ordered, windowId ? { kind: 'window', id: windowId } : { kind: 'screen' }, what);
    }
  });

  test('a wish for another share counts unless the box refuses it', async function (assert) {
    const stream = this.owner.lookup('service:stream') as StreamService;
    const { socket, sources } = stream;
    const display = (id: string) =>
      ({ id, type: 'stream', screens: [1], client: { id: 'me' }, data: { ready: true } }) as DisplayRecord;
    socket.id = 'me';
    // Starts a window share, wishes for a screen, lets the request end as given, and then shows a
    // display with this id. The kind that is ordered at that point tells whether the wish has
    // counted.
    const ask = async (answer: Promise<unknown>, id: string) => {
      socket.displayList = [display('lesson')];
      stream.streamer = new Share('webrtc', { kind: 'window', id: 'the window' });
      sources.begin(stream.streamer);
      // A failed request may reject here as well; the test is about what it leaves in
      // sources.ordered.
      await sources.request({ kind: 'screen' }, () => answer).catch(() => {});
      socket.displayList = [display(id)];
      return sources.ordered.kind;
    };
    // The reason marks an answer from the box. The error of a lost link has none, so the outcome
    // is unknown until a display arrives: the old id means the window goes on, a new one that the
    // wish came through.
    const refused = () => Promise.reject(Object.assign(new Error(), { reason: 'lock' }));
    const lost = () => Promise.reject(new Error());
    assert.strictEqual(await ask(Promise.resolve(), 'lesson'), 'screen', 'a box may use an id again');
    assert.strictEqual(await ask(refused(), 'lesson'), 'window');
    assert.strictEqual(await ask(lost(), 'lesson'), 'window', 'the running share starts anew');
    assert.strictEqual(await ask(lost(), 'new'), 'screen', 'the box has heard the wish before the link was lost');
  });

  test('a camera that turns with its device is asked for no shape', async function (assert) {
    const stream = this.owner.lookup('service:stream') as StreamService;
    const { mediaDevices, platform, session } = stream;
    session.write('config', { frame_rate: '15', resolution: '480' });
    const { getUserMedia } = navigator.mediaDevices;
    const asked: unknown[] = [];
    navigator.mediaDevices.getUserMedia = (wanted) => {
      const { aspectRatio, width } = wanted?.video as MediaTrackConstraints;
      asked.push([aspectRatio, width]);
      return Promise.resolve(new MediaStream());
    };
    // The stub replaces a method of the page's shared object, so it is put back even if a capture
    // throws.
    try {
      for (const system of ['browser', 'ios'] as const) {
        platform.platform = system;
        const bridge = { logger: stream.logger, mediaDevices, platform, stream } as unknown as WebrtcBridge;
        await captureCamera(bridge, { deviceId: 'front' } as MediaDeviceInfo, () => true);
      }
    } finally {
      navigator.mediaDevices.getUserMedia = getUserMedia;
    }
    // For 480 lines, 16:9 gives a width of 853.3, and 852 is asked for. On iOS no ratio is asked
    // for, and the width is 480 itself.
    assert.deepEqual(asked, [
      [{ ideal: 16 / 9 }, { ideal: 852 }],
      [undefined, { ideal: 480 }],
    ]);
  });

  test('a display that is stopped while its pictures still follow is no failure', async function (assert) {
    // This is more than the 524,288 characters that the first request can hold, so the picture has
    // to follow in a second one.
    const url = 'x'.repeat(600_000);
    const picture: QueueItem = {
      id: 'crater',
      isPlayable: true,
      content: { type: 'image', status: 'ready', url },
      socketVideo: () => Promise.resolve({ id: 'crater', type: 'image', url }),
    };
    const play = (display: object | null) => {
      // The display starts, but the request that brings the picture is refused. That counts as a
      // failure only while the room still has the display.
      const framedSend = ({ eventName }: { eventName: string }) =>
        eventName === 'display_video' ? Promise.resolve({ display_id: '1' }) : Promise.reject(new Error('refused'));
      const room = {
        framedSend,
        getVideoDisplay: () => display,
        logger: { info() {} },
        pendingUrlUpdatePromises: [],
        readyFor() {},
        waitForVideoDisplayProperty() {},
      };
      return playQueue(room as never, [picture]);
    };
    assert.deepEqual(await play(null), { display_id: '1' });
    await assert.rejects(play({}), /refused/);
  });

  test('pictures that are too much for the first request follow in chunks', function (assert) {
    const queue = (...sizes: number[]) =>
      sizes.map((size, index) => ({ id: String(index), type: 'image', url: 'x'.repeat(size) }));
    // The first request holds 524,288 characters, and the first row fills it exactly. From the
    // first picture that doesn't fit, the rest follow too, even one of a single character. A chunk
    // holds twice as much: 524,289 and 524,287 make 1,048,576, so the last character needs a
    // second chunk.
    const cases: [sizes: number[], chunks: string[][], kept: number][] = [
      [[200_000, 324_288], [], 2],
      [[300_000, 300_000, 300_000], [['1', '2']], 1],
      [[600_000], [['0']], 0],
      [[524_289, 524_287, 1], [['0', '1'], ['2']], 0],
    ];
    for (const [sizes, expected, kept] of cases) {
      const entries = queue(...sizes);
      const chunks = moveIntoChunks(entries);
      assert.deepEqual(
        chunks.map((chunk) => chunk.map(({ id }) => id)),
        expected,
        String(sizes),
      );
      // Pictures that have moved lose their url in the list that was passed in, so the ones with a
      // url are those that stay in the first request.
      assert.strictEqual(entries.filter(({ url }) => url).length, kept);
    }
  });
});
