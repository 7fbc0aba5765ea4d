/** An ICE candidate: an address at which the box can be reached. An empty `candidate` says that there are no more. */
export interface IceMessage {
  candidate?: string | null;
  sdpMLineIndex?: number | null;
}

const IPV4 = /^(?:(?:25[0-5]|2[0-4]\d|1\d\d|[1-9]?\d)(?:\.(?!$)|$)){4}$/;

/** Reads a candidate that the box has sent. Returns null if it has an address that isn't an IPv4 address. */
export function readCandidate({ candidate, sdpMLineIndex }: IceMessage) {
  const read = new RTCIceCandidate({ candidate: candidate ?? '', sdpMLineIndex: sdpMLineIndex ?? 0 });
  return read.address && !IPV4.test(read.address) ? null : read;
}
