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
