import type { types } from 'mediasoup-client';
import { fingerprintIn, HEAD, join, linesOf, type Connection } from './sdp.ts';

/**
 * Connects `peer` with a transport that sends these streams. Returns the encryption parameters of the peer: the
 * connection begins when the transport has got them.
 */
export async function consumeTracks(peer: RTCPeerConnection, connection: Connection, streams: types.RtpParameters[]) {
  const sections = streams.flatMap(({ codecs: [codec], encodings = [], rtcp }, index) => {
    if (!codec) throw new Error('a stream without a codec');
    const { channels, clockRate, mimeType, payloadType, rtcpFeedback = [] } = codec;
    const [kind, name] = mimeType.toLowerCase().split('/');
    return [
      `m=${kind} 9 UDP/TLS/RTP/SAVPF ${payloadType}`,
      ...linesOf(connection),
      `a=mid:${index}`,
      'a=sendonly',
      'a=setup:actpass',
      `a=rtpmap:${payloadType} ${name}/${[clockRate, ...(channels ? [channels] : [])].join('/')}`,
      ...rtcpFeedback.map(({ parameter = '', type }) => `a=rtcp-fb:${payloadType} ${type} ${parameter}`.trimEnd()),
      `a=ssrc:${encodings[0]?.ssrc} cname:${rtcp?.cname}`,
    ];
  });
  const bundle = `a=group:BUNDLE ${streams.map((_, index) => index).join(' ')}`;
  await peer.setRemoteDescription({ type: 'offer', sdp: join([...HEAD, bundle, ...sections]) });
  const answer = await peer.createAnswer();
  await peer.setLocalDescription(answer);
  return fingerprintIn(answer.sdp);
}
