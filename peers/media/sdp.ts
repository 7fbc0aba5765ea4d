import type { RTCDtlsParameters } from 'werift';
import type { BrowserTransport } from './browser-transport.ts';

/** The data that a peer needs to connect with a transport. */
export type Connection = Omit<BrowserTransport['description'], 'id'>;

export const HEAD = ['v=0', 'o=- 1 1 IN IP4 127.0.0.1', 's=-', 't=0 0', 'a=ice-lite'];

/** The SDP lines about the connection, which are the same for each of its tracks. */
export function linesOf({ iceParameters, iceCandidates, dtlsParameters }: Connection) {
  return [
    'c=IN IP4 127.0.0.1',
    'a=rtcp-mux',
    ...dtlsParameters.fingerprints.map(({ algorithm, value }) => `a=fingerprint:${algorithm} ${value}`),
    `a=ice-ufrag:${iceParameters.usernameFragment}`,
    `a=ice-pwd:${iceParameters.password}`,
    ...iceCandidates.map(({ foundation, priority, ip, port }) => {
      return `a=candidate:${foundation} 1 udp ${priority} ${ip} ${port} typ host`;
    }),
  ];
}

export const join = (lines: string[]) => [...lines, ''].join('\r\n');

export function fingerprintIn(sdp = ''): RTCDtlsParameters {
  const value = /fingerprint:sha-256 (\S+)/.exec(sdp)?.[1] ?? '';
  return { role: 'client', fingerprints: [{ algorithm: 'sha-256', value }] };
}
