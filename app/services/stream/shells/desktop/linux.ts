import { loadStreamer, type System } from './system.ts';

export const linux: System = {
  start: async (desktop, share) => {
    const { logger, platform, streamRoomHost: host } = desktop.stream;
    if (!host) throw new Error('stream room host unavailable');
    const sound = await platform.host.programs?.run('pacmd', ['stat']).catch((error: unknown) => {
      logger.warn('the sound is not shared', { error });
    });
    const [, sink = ''] = /Default sink name: *(\S+)/.exec(sound ?? '') ?? [];
    const streamer = await loadStreamer(desktop, share, (event, text) => {
      if (event === 'log') logger.info(String(text));
    });
    if (share.isStopped) return false;
    const { targetAudioPort, targetFrameRate, targetHeight, targetQualityCrf, targetVideoPort, targetWidth } =
      desktop.stream;
    await streamer.start(
      host,
      targetVideoPort,
      targetAudioPort,
      targetWidth,
      targetHeight,
      targetFrameRate,
      targetQualityCrf,
      `${sink}.monitor`,
    );
    return true;
  },

  prepare: async ({ stream: { platform } }, share) => {
    const display = (await platform.getAppDisplayId()) ?? -1;
    share.getStreamingDisplayId = () => Promise.resolve(display);
  },
};
