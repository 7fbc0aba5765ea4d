import type StreamService from './index.ts';

/** Tries to reach certain ports of the box, and logs the results. The box sees by itself which ports are reached. */
export async function checkPorts(stream: StreamService, tcpPorts?: number[] | null, udpPorts?: number[] | null) {
  const { logger, platform, socket, streamRoomHost: host = '' } = stream;
  const { ports } = platform.host;
  if (!ports) return;
  const tcp = tcpPorts ?? [
    ...(socket.hasDynamicPortsFeature ? [] : [5000]),
    stream.targetAirplayPort,
    stream.targetVideoPort,
    stream.targetAirplayEventPort,
    stream.targetVideoProxyPort,
  ];
  const udp = udpPorts ?? [stream.targetAirplayTimingPort, stream.targetControlPort, stream.targetAudioPort];
  const reach = (port: number, way: 'tcp' | 'udp') =>
    ports.reach(host ?? '', port, way).then(
      () => null,
      (error: Error) => error,
    );
  // The support team searches the logs for these words. The desktop application has words of its own.
  const { isDesktopShell } = platform;
  await Promise.all([
    ...tcp.map(async (port) => {
      const err = await reach(port, 'tcp');
      if (!isDesktopShell) logger.info('TCP connect', { port, result: err ?? 0 });
      else if (err) logger.info('TCP connect error', { err, port });
      else logger.info('TCP connect success', { port });
    }),
    ...udp.map(async (port) => {
      const err = await reach(port, 'udp');
      if (isDesktopShell) logger.info(`UDP send ${err?.message ?? 'success'}`, { port });
      else logger.info('UDP send', { port, result: err ?? 0 });
    }),
  ]);
}
