import { ProfilingModes } from '../../../../lib/enums/index.ts';
import { sleep } from '../../../../lib/util/sleep.ts';
import type { Geometry } from '../../../platform/modules.ts';
import type Share from '../../share.ts';
import type Desktop from './desktop.ts';
import { loadStreamer, type System } from './system.ts';

const LEVELS = new Map([
  ['general', 'info'],
  ['profiling', 'debug'],
  ['verbose', 'debug'],
  ['warning', 'warn'],
] as const);

const LOOK_EVERY_MS = 500;

/** The streamer expects this fixed number among its arguments. */
const FIXED = 4;

function readGeometry(text: string): Geometry | null {
  const [, ...numbers] = /^Duplicating: (-?\d+)x(-?\d+)\+(-?\d+),(-?\d+)@([\d.]+)/.exec(text) ?? [];
  if (numbers.length === 0) return null;
  const [width = 0, height = 0, x = 0, y = 0, scale = 1] = numbers.map(Number);
  return { height, scale, width, x, y };
}

/** Copies the streamer's messages to the log, and acts on some of them. */
function follow(
  { extended, injection, stream, wish }: Desktop,
  { isStopped }: Share,
  [level, category, text]: string[],
) {
  const { logger, platform, socket } = stream;
  logger[LEVELS.get(level as 'general') ?? 'error'](`[${category}] ${text}`);
  // While the streamer ends, it reports that its second display has gone. Ignore this: by now, the box may list this
  // client's next share, which must not be stopped.
  if (isStopped) return;
  if (category === 'DDVideoCapturer') {
    const geometry = readGeometry(text ?? '');
    if (geometry) injection.setScreenSize(geometry);
    if (text === 'Switched to PC screen only mode.') wish(socket.stopMyDisplay());
  }
  if (category !== 'Streamer') return;
  if (text?.startsWith('Stopped.')) extended.stop();
  if (text?.startsWith('Hardware acceleration failed')) {
    platform.notifications.showWarning(platform.intl.t('service_platform.hardware_acceleration_error_notification'));
    platform.setConfig('hardware_encoding_intel', 'disabled');
  }
}

/**
 * Finds the display that is captured. If there is a second display, this is the one on which the client's window didn't
 * lie when the share started. It may take a while to appear.
 */
async function streamingDisplay({ displays, extended }: Desktop, share: Share, app: number): Promise<number> {
  if (!(await extended.isOn())) return app;
  let list = await displays.list();
  while (list.length < 2 && !share.isStopped) {
    await sleep(LOOK_EVERY_MS);
    list = await displays.list();
  }
  const other = list.find(({ id }) => Number(id) !== app) ?? list[0];
  return other ? Number(other.id) : app;
}

export const windows: System = {
  start: async (desktop, share) => {
    const { attempt, extended, sound, stream, wish } = desktop;
    const { platform, session } = stream;
    const app = (await platform.getAppDisplayId()) ?? -1;
    const isExtended = await extended.startOnWindows(share);
    const { streamRoomHost: host } = stream;
    if (!host) throw new Error('stream room host unavailable');
    const streamer = await loadStreamer(desktop, share, (event, ...data) => {
      if (event === 'log') follow(desktop, share, data.map(String));
    });
    await streamer.setProfilingMode(session.read('config')?.profiling_mode ?? ProfilingModes.PM_DISABLED);
    share.onStop(() => platform.setConfig('profiling_mode', ProfilingModes.PM_DISABLED));
    if (platform.isWindows7) await streamer.setAero(false);
    await attempt(sound.prepareOnWindows(share), null);
    const window = await platform.host.window.getWindowHandle();
    if (share.isStopped) return false;
    await streamer.start(
      host,
      String(stream.targetVideoPort),
      String(stream.targetAudioPort),
      platform.isWindows7 ? 'VCT_GDI' : 'VCT_DD',
      stream.targetWidth,
      stream.targetHeight,
      stream.targetFrameRate,
      stream.targetQualityCrf,
      FIXED,
      isExtended,
      stream.hardwareEncoding,
      window,
    );
    share.getStreamingDisplayId = () => streamingDisplay(desktop, share, app);
    share.setConsumerCount = (count) => wish(streamer.setConsumerCount(count));
    return true;
  },

  prepare: async (desktop, share) => {
    const { attempt, extended, sound, stream } = desktop;
    stream.keepAwake(share);
    if (share.source.kind !== 'screen') return;
    const app = (await stream.platform.getAppDisplayId()) ?? -1;
    await attempt(sound.prepareOnWindows(share), null);
    await extended.startOnWindows(share, () => void stream.followScreen());
    share.getStreamingDisplayId = () => streamingDisplay(desktop, share, app);
  },
};
