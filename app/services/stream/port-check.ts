import type StreamService from './index.ts';

/** Connects once to each port that streams need. The box counts what arrives; here it is only logged. */
export async function checkPorts(stream: StreamService, tcpPorts?: number[] | null, udpPorts?: number[] | null) {
  const { logger, platform, socket, streamRoomHost: host = '' } = stream;
  const { ports } = platform;
  if (!ports) return;
  const tcp = tcpPorts ?? [
    ...(socket.hasDynamicPortsFeature ? [] : [5000]),
    stream.targetAirplayPort,
    stream.targetVideoPort,
    stream.targetAirplayEventPort,
    stream.targetVideoProxyPort,
  ];
  const udp = udpPorts ?? [stream.targetAirplayTimingPort, stream.targetControlPort, stream.targetAudioPort];
  const reach = (way: 'tcp' | 'udp') => (port: number) =>
    ports.reach(host ?? '', port, way).then(
      () => logger.info(`${way} port reached`, { port }),
      (error: unknown) => logger.info(`${way} port not reached`, { error, port }),
    );
  await Promise.all([...tcp.map(reach('tcp')), ...udp.map(reach('udp'))]);
}
