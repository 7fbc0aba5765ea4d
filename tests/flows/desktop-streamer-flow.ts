import type { Page } from '@playwright/test';
import type { Backend } from '../../peers/backend/index.ts';
import { VIDEO_CONFIG } from '../../peers/backend/subjects/organisations/video-config.ts';
import type { Box } from '../../peers/box/index.ts';
import { enterRoom, expect, test, type Desktop } from './desktop.ts';

const ORDER = { frame_rate: '30', quality: 'standard', resolution: '1080' };
const SCREEN = { height: 1080, scale: 1, width: 1920, x: 0, y: 0 };

/** The school shares by the systems' own streamers. */
function chooseNative({ state }: Backend, system: string) {
  const method = { default: 'native', force_default: false };
  for (const organisation of state.data.organisations) {
    Object.assign(organisation, { video_config: { ...VIDEO_CONFIG, [`${system}_native_streaming`]: method } });
  }
}

/** The box receives the picture, which only a real streamer could send. */
async function receivePicture({ room }: Box) {
  await expect.poll(() => room.displays.length).toBe(1);
  room.change(room.displays[0]!, { ready: true });
}

const share = (page: Page) => page.getByRole('button', { name: 'Share Screen' }).click();
const stop = (page: Page) => page.getByRole('button', { name: 'Stop', exact: true }).click();
const hostOf = ({ url }: Box) => new URL(url).hostname;

async function expectCalls(desktop: Desktop, module: string, calls: unknown[][]) {
  await expect.poll(() => desktop.asked(module), module).toEqual(calls);
}

test('Windows: the streamer gets its settings, its log has effects, and the end undoes everything', async ({
  backend,
  box,
  desktop,
}) => {
  chooseNative(backend, 'windows');
  box.room.streamOrder = ORDER;
  await desktop.install('streamer', { getNetworkStats: { rtt_ms: 3 } });
  await desktop.install('audio', { hasDuruAudioDevice: true });
  await desktop.install('extend', { getExtend: true, isInitialized: true, start: true });
  await desktop.install('util', { hasMultipleMonitors: false });
  await desktop.install('robot_pen', { getScreenSize: SCREEN });
  const page = await desktop.start({ system: 'windows', env: { DURU_RELEASE: '10.0.22631' } });
  await enterRoom(page);
  await share(page);
  await receivePicture(box);

  const start = ['start', hostOf(box), '7100', '8003', 'VCT_DD', 1920, 1080, 30, 30, 4, true, false];
  await expect
    .poll(() => desktop.asked('streamer'))
    .toEqual(
      expect.arrayContaining([
        [...start, expect.stringMatching(/^0x/)],
        ['setConsumerCount', 0],
      ]),
    );
  await expect
    .poll(() => box.log.find(({ name }) => name === 'stream_network_stats')?.data.stats)
    .toEqual({ rtt_ms: 3 });

  await desktop.tell('streamer', 'log', 'error', 'Streamer', 'Hardware acceleration failed: no device');
  await expect(page.getByText('Hardware acceleration failed.')).toBeVisible();
  await desktop.tell('streamer', 'log', 'general', 'DDVideoCapturer', 'Switched to PC screen only mode.');
  await expect.poll(() => box.room.displays).toEqual([]);

  await expectCalls(desktop, 'audio', [
    ['hasDuruAudioDevice'],
    ['setToDefaultAudio'],
    ['hasDuruAudioDevice'],
    ['setToDuruAudio', true],
    ['setToDefaultAudio'],
  ]);
  expect((await desktop.asked('streamer')).at(-1)).toEqual(['stop']);
  expect((await desktop.asked('extend')).filter(([name]) => name !== 'getExtend')).toEqual([
    ['isInitialized'],
    ['start', 1920, 1080],
    ['stop'],
  ]);
});
