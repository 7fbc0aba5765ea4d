/** A way in which the box can be reached. An empty text says that there are no more. */
export interface IceMessage {
  candidate?: string | null;
  sdpMLineIndex?: number | null;
}

const IPV4 = /^(?:(?:25[0-5]|2[0-4]\d|1\d\d|[1-9]?\d)(?:\.(?!$)|$)){4}$/;

/** Null for an address that is not one of IPv4. Throws for what is no candidate. */
export function readCandidate({ candidate, sdpMLineIndex }: IceMessage) {
  const read = new RTCIceCandidate({ candidate: candidate ?? '', sdpMLineIndex: sdpMLineIndex ?? 0 });
  return read.address && !IPV4.test(read.address) ? null : read;
}
