export interface Heard {
  /**
   * A beacon replaces the last one with the same key. The key stands for the box, and in the desktop application also
   * for one of its rooms.
   */
  key: string;
  /** The strength of the signal, in dBm. */
  rssi: number;
  payload?: number[];
}

interface Handlers {
  /** Is called whenever the scanner learns whether this device can scan. */
  available: (now: boolean) => void;
  heard: (beacon: Heard) => void;
  refused: (what: string, error: unknown) => void;
}

/** Creates the scanner of the phone or desktop application. It is called once, and reports to the given functions. */
export type BeaconScanner = (handlers: Handlers) => { start: () => void; stop: () => void };
