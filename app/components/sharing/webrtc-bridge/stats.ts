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

/** A film gets smaller when the network carries less than this part of its highest bit rate. */
const TIGHT = 0.25;
/** It gets its full size back when the network carries more than this part. */
const WIDE = 0.4;

/**
 * Halves the width and height of a film while the network is slow. Browsers that start at a high bit rate keep it large
 * otherwise, and leave out pictures.
 */
export async function fitToNetwork(sender: RTCRtpSender, bitrate?: number) {
  const parameters = sender.getParameters();
  const [encoding] = parameters.encodings;
  if (!bitrate || !encoding?.maxBitrate) return;
  const isSmall = encoding.scaleResolutionDownBy === 2;
  const isFilm = sender.track?.contentHint === 'motion';
  const fitsSmall = isFilm && bitrate / encoding.maxBitrate < (isSmall ? WIDE : TIGHT);
  if (fitsSmall === isSmall) return;
  encoding.scaleResolutionDownBy = fitsSmall ? 2 : 1;
  await sender.setParameters(parameters);
}
