/** The browser asks which window to share. */
export const ANY_WINDOW = 'any';

export interface CaptureWindow {
  id: string;
  name: string;
  thumbnailUrl: string | null;
}

/** Prepares captures that need no question of the browser. */
export interface Capture {
  /** Empty where only the browser knows the windows. */
  listWindows: () => Promise<CaptureWindow[]>;
  /** The client's own. Null until the windows were listed. */
  ownWindowId: string | null;
  /** The next capture takes this window, or the whole screen, and needs no click. Resolves with false when it is silent. */
  prepare: (windowId: string | null) => Promise<boolean>;
  /** The computer's sound, where a capture of the whole screen is silent. Null when nothing carries it. */
  openSound?: (quality: MediaTrackConstraints) => Promise<MediaStreamTrack | null>;
}
