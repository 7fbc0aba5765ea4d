/** Stands for a window that the user chooses in the browser's own dialog. */
export const ANY_WINDOW = 'any';

export interface CaptureWindow {
  id: string;
  name: string;
  thumbnailUrl: string | null;
}

/** Prepares captures of the screen, so that the browser doesn't ask the user what to share. */
export interface Capture {
  /** Resolves with an empty list where only the browser knows the windows. */
  listWindows: () => Promise<CaptureWindow[]>;
  /** The id of the client's own window. Is null until `listWindows` has run. */
  ownWindowId: string | null;
  /**
   * Makes the next capture take this window, or the whole screen if `windowId` is null. Resolves with false when the
   * capture will have no sound.
   */
  prepare: (windowId: string | null) => Promise<boolean>;
  /**
   * Resolves with the computer's sound, where a capture of the screen has none. Resolves with null when the sound
   * device of the application is missing.
   */
  openSound?: (quality: MediaTrackConstraints) => Promise<MediaStreamTrack | null>;
}
