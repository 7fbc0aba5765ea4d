import { StreamingMethod } from '../../../../lib/enums/index.ts';
import { sleep } from '../../../../lib/util/sleep.ts';
import { logLine } from '../../../platform/modules.ts';
import type Share from '../../share.ts';
import { announce } from '../airplay.ts';
import type Desktop from './desktop.ts';
import { loadStreamer, type System } from './system.ts';

const LOOK_EVERY_MS = 50;
/**
 * A share from a Mac ends when the Mac gets a third display while its desktop extends to a virtual one, because that
 * isn't supported.
 */
const TOO_MANY = 3;

/** Waits until there are `wanted` displays, but looks only `looks` times. Resolves with the number of displays. */
async function waitForDisplays({ displays }: Desktop, wanted: number, looks = 100) {
  let { length } = await displays.list();
  for (let look = 1; look < looks && length < wanted; look++) {
    await sleep(LOOK_EVERY_MS);
    ({ length } = await displays.list());
  }
  return length;
}

async function streamingDisplay(desktop: Desktop, app: number) {
  const { extended, stream } = desktop;
  const virtualDisplayId = extended.captured;
  if (virtualDisplayId === -1) return app;
  const displayCount = await waitForDisplays(desktop, 2);
  if (displayCount > 1) return virtualDisplayId;
  stream.logger.warn('failed to wait for display count', { displayCount, virtualDisplayId });
  return app;
}

/** Ends the share when the computer gets a third display while one is virtual, because that isn't supported. */
function guardDisplays(desktop: Desktop, share: Share) {
  const { displays, extended, stream, wish } = desktop;
  const { logger, platform, router, socket } = stream;
  const check = async () => {
    if (!(await extended.isOn()) || (await waitForDisplays(desktop, TOO_MANY, 40)) < TOO_MANY) return;
    if (share.isStopped) return;
    end();
    logger.warn('extended display with multiple monitors is not supported');
    const tell = () =>
      platform.notifications.showWarning(platform.intl.t('services_stream.config_error_notification'), [], {
        appOnly: true,
      });
    // The toolbar has no room for the notice about too many displays, and closes with the share. Show the notice on the
    // screen that follows.
    const isToolbar = router.currentRouteName === 'home.rooms.room.stream-toolbar';
    if (isToolbar) router.one('routeDidChange', tell);
    await socket.stopMyDisplay();
    if (!isToolbar) tell();
  };
  const end = displays.follow((change) => {
    if (change === 'added') wish(check());
  });
  share.onStop(end);
}

export const mac: System = {
  start: async (desktop, share) => {
    const { attempt, extended, sound, stream, wish } = desktop;
    const { logger, platform } = stream;
    if (stream.streamingMethod !== StreamingMethod.NATIVE) return announce(stream, share);
    const app = (await platform.getAppDisplayId()) ?? -1;
    let show = (_displayId: number) => {};
    await extended.startOnMac(share, (displayId) => show(displayId));
    const { streamRoomHost: host } = stream;
    if (!host) throw new Error('stream room host unavailable');
    const streamer = await loadStreamer(desktop, share, (event, ...data) => {
      if (event !== 'log') return;
      logLine(logger, data);
      const [, category, text] = data.map(String);
      // The streamer has failed, or its picture has ended. Stop the other parts of the share, too.
      if (category === 'streamer' && /^(?:error|eos)/.test(text ?? '')) share.stop();
    });
    show = (displayId) => wish(streamer.setExtend(displayId));
    const audio = await attempt(sound.prepareOnMac(share), -1);
    if (share.isStopped) return false;
    await streamer.start(
      host,
      stream.targetVideoPort,
      stream.targetAudioPort,
      stream.targetWidth,
      stream.targetHeight,
      stream.targetFrameRate,
      stream.targetQualityBitrateMac,
      audio,
      app,
      extended.captured,
    );
    stream.keepAwake(share);
    guardDisplays(desktop, share);
    share.getStreamingDisplayId = () => streamingDisplay(desktop, app);
    share.setConsumerCount = (count) => wish(streamer.setConsumerCount(count));
    return true;
  },

  prepare: async (desktop, share) => {
    const { attempt, extended, sound, stream } = desktop;
    if (share.source.kind === 'screen') await attempt(sound.prepareOnMac(share), null);
    stream.keepAwake(share);
    if (share.source.kind !== 'screen') return;
    const app = (await stream.platform.getAppDisplayId()) ?? -1;
    await extended.startOnMac(share, () => void stream.followScreen());
    share.getStreamingDisplayId = () => streamingDisplay(desktop, app);
    guardDisplays(desktop, share);
  },
};
