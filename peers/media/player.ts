import wrtc from '@roamhq/wrtc';
import type { types } from 'mediasoup-client';
import type { RTCDtlsParameters } from 'werift';
import type { BrowserTransport } from './browser-transport.ts';

const { RTCPeerConnection, nonstandard } = wrtc;

export interface Picture {
  width: number;
  height: number;
  data: Uint8Array;
}

export interface Track {
  kind: types.MediaKind;
  rtpParameters: types.RtpParameters;
}

interface Events {
  picture: (picture: Picture) => void;
  /** The loudest of some samples, from 0 to 32768. */
  sound: (loudness: number) => void;
}

/** What one track is to be, in the words of a session description. */
function describeTrack(
  { kind, rtpParameters: { codecs, encodings, rtcp } }: Track,
  index: number,
  transport: string[],
) {
  const codec = codecs[0]!;
  const { channels, clockRate, mimeType, parameters = {}, payloadType, rtcpFeedback = [] } = codec;
  const name = [mimeType.split('/')[1], clockRate, ...(channels ? [channels] : [])].join('/');
  const settings = Object.entries(parameters).map(([key, value]) => `${key}=${String(value)}`);
  return [
    `m=${kind} 9 UDP/TLS/RTP/SAVPF ${payloadType}`,
    'c=IN IP4 127.0.0.1',
    `a=mid:${index}`,
    'a=sendonly',
    'a=rtcp-mux',
    ...transport,
    `a=rtpmap:${payloadType} ${name}`,
    ...(settings.length > 0 ? [`a=fmtp:${payloadType} ${settings.join(';')}`] : []),
    ...rtcpFeedback.map(({ type, parameter = '' }) => `a=rtcp-fb:${payloadType} ${type} ${parameter}`.trim()),
    `a=msid:media ${kind}`,
    `a=ssrc:${encodings![0]!.ssrc} cname:${rtcp?.cname ?? 'media'}`,
  ];
}

/** Receives tracks from a media server and decodes them. */
export class Player {
  #peer = new RTCPeerConnection({ iceServers: [] });
  #sinks: { stop(): void }[] = [];

  constructor({ picture, sound }: Events) {
    this.#peer.ontrack = ({ track }) => {
      if (track.kind === 'audio') {
        const sink = new nonstandard.RTCAudioSink(track);
        sink.ondata = ({ samples }: { samples: Int16Array }) =>
          sound(samples.reduce((most, sample) => Math.max(most, Math.abs(sample)), 0));
        this.#sinks.push(sink);
      } else {
        const sink = new nonstandard.RTCVideoSink(track);
        sink.onframe = ({ frame }: { frame: Picture }) => picture(frame);
        this.#sinks.push(sink);
      }
    };
  }

  /** Prepares for these tracks. Resolves with what the server must know; media flows once it has been told. */
  async open(server: BrowserTransport['description'], tracks: Track[]): Promise<RTCDtlsParameters> {
    const { dtlsParameters, iceCandidates, iceParameters } = server;
    const { algorithm, value } = dtlsParameters.fingerprints[0]!;
    const transport = [
      'a=setup:actpass',
      `a=fingerprint:${algorithm} ${value}`,
      `a=ice-ufrag:${iceParameters.usernameFragment}`,
      `a=ice-pwd:${iceParameters.password}`,
      ...iceCandidates.map(
        ({ foundation, ip, port, priority }) => `a=candidate:${foundation} 1 udp ${priority} ${ip} ${port} typ host`,
      ),
    ];
    const lines = [
      'v=0',
      'o=- 1 1 IN IP4 127.0.0.1',
      's=-',
      't=0 0',
      'a=ice-lite',
      `a=group:BUNDLE ${tracks.map((_, index) => index).join(' ')}`,
      ...tracks.flatMap((track, index) => describeTrack(track, index, transport)),
      '',
    ];
    await this.#peer.setRemoteDescription({ type: 'offer', sdp: lines.join('\r\n') });
    const answer = await this.#peer.createAnswer();
    await this.#peer.setLocalDescription(answer);
    const fingerprint = /fingerprint:sha-256 (\S+)/.exec(answer.sdp!)![1]!;
    return { role: 'client', fingerprints: [{ algorithm: 'sha-256', value: fingerprint }] };
  }

  close() {
    for (const sink of this.#sinks) sink.stop();
    this.#peer.close();
  }
}
