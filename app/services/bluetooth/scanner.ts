export interface Heard {
  /** Identifies the device that was heard. */
  key: string;
  /** The strength of the signal, in dBm. */
  rssi: number;
  payload?: number[];
}

interface Handlers {
  /** The device can scan now, or no longer. */
  available: (now: boolean) => void;
  heard: (beacon: Heard) => void;
  refused: (what: string, error: unknown) => void;
}

/** Listens for beacons in the shell's own way. Called once, with who wants to know. */
export type BeaconScanner = (handlers: Handlers) => { start: () => void; stop: () => void };
