import type { StreamStats } from '../../../services/stream/share.ts';

interface Report {
  type: string;
}

interface CandidatePair extends Report {
  type: 'candidate-pair';
  availableOutgoingBitrate?: number;
  currentRoundTripTime?: number;
  localCandidateId: string;
  nominated?: boolean;
  packetsSent?: number;
  remoteCandidateId: string;
  state: string;
}

interface Candidate {
  candidateType?: string;
  protocol?: string;
}

interface RemoteInbound extends Report {
  type: 'remote-inbound-rtp';
  fractionLost?: number;
  jitter?: number;
  packetsLost?: number;
  roundTripTime?: number;
  roundTripTimeMeasurements?: number;
  timestamp: number;
}

const finite = (value: number | undefined) => (Number.isFinite(value) ? value : undefined);
const inMs = (seconds: number | undefined) => (seconds === undefined ? undefined : 1000 * seconds);

/**
 * Reads the statistics of the sender of the video. The report of the whole connection wouldn't do: it lists several
 * pairs of network addresses, and this function reads only the first pair.
 */
export function readReport(report: RTCStatsReport) {
  const entries = [...report.values()] as Report[];
  const first = <Entry extends Report>(type: Entry['type']) =>
    entries.find((entry) => entry.type === type) as Entry | undefined;
  const pair = first<CandidatePair>('candidate-pair');
  const outbound = first<Report & { type: 'outbound-rtp'; targetBitrate?: number }>('outbound-rtp');
  const inbound = first<RemoteInbound>('remote-inbound-rtp');

  const selected = pair?.state === 'succeeded' && pair.nominated;
  const candidate = (id?: string) => (selected && id ? (report.get(id) as Candidate | undefined) : undefined);
  const local = candidate(pair?.localCandidateId);
  const remote = candidate(pair?.remoteCandidateId);

  const stats: StreamStats = {
    count_lost: inbound?.packetsLost ?? null,
    count_sent: pair?.packetsSent ?? null,
    rtt_ms: inMs(pair?.currentRoundTripTime) ?? null,
  };
  const target = finite(outbound?.targetBitrate);
  const actual = finite(pair?.availableOutgoingBitrate);
  if (target !== undefined) stats.target_bitrate = target;
  if (actual !== undefined) stats.actual_bitrate = actual;

  return {
    stats,
    candidates: {
      localCandidateProtocol: local?.protocol,
      localCandidateType: local?.candidateType,
      remoteCandidateProtocol: remote?.protocol,
      remoteCandidateType: remote?.candidateType,
    },
    inbound: inbound && {
      fractionLost: inbound.fractionLost,
      jitterMs: inMs(inbound.jitter),
      packetsLost: inbound.packetsLost,
      rttMeasurements: inbound.roundTripTimeMeasurements,
      rttMs: inMs(inbound.roundTripTime),
      timestamp: inbound.timestamp,
    },
  };
}

/** TypeScript doesn't know yet that a picture can change its codec. */
interface Encoding extends RTCRtpEncodingParameters {
  codec?: RTCRtpCodec;
}

/** The network is slow when it carries less than this part of the picture's highest bit rate. */
const TIGHT = 0.25;
/** A film gets its full size back when the network carries more than this part. */
const WIDE = 0.4;

/**
 * Makes the picture fit a slow network. Films get half their width and height: browsers that start at a high bit rate
 * keep them large otherwise, and leave out pictures. If the box takes VP9, the picture changes to it for good, because
 * text and films need much less data in it. The share doesn't begin with VP9, which would show its first picture later.
 */
export async function fitToNetwork(sender: RTCRtpSender, bitrate?: number, canUseVP9 = false) {
  const parameters = sender.getParameters();
  const [encoding]: Encoding[] = parameters.encodings;
  if (!bitrate || !encoding?.maxBitrate) return;
  const part = bitrate / encoding.maxBitrate;
  const isSmall = encoding.scaleResolutionDownBy === 2;
  const isFilm = sender.track?.contentHint === 'motion';
  const fitsSmall = isFilm && part < (isSmall ? WIDE : TIGHT);
  const vp9 = parameters.codecs.find(({ mimeType }) => mimeType === 'video/VP9');
  const saves = canUseVP9 && vp9 !== undefined && !encoding.codec && part < TIGHT;
  if (fitsSmall === isSmall && !saves) return;
  encoding.scaleResolutionDownBy = fitsSmall ? 2 : 1;
  if (saves) encoding.codec = vp9;
  await sender.setParameters(parameters);
}
