/** Is used in place of a window's id when the user will choose the window in the browser's own dialog. */
export const ANY_WINDOW = 'any';

export interface CaptureWindow {
  id: string;
  name: string;
  thumbnailUrl: string | null;
}

/** Prepares captures of the screen, so that the browser doesn't ask the user what to share. */
export interface Capture {
  /** Lists the windows that the user can share. The list is empty where only the browser knows the windows. */
  listWindows: () => Promise<CaptureWindow[]>;
  /** The id of the client's own window. Is null until `listWindows` has run. */
  ownWindowId: string | null;
  /**
   * Makes the next capture take this window, or the whole screen if `windowId` is null. The packaged application lets
   * the user choose instead. Resolves with false when the capture will have no sound.
   */
  prepare: (windowId: string | null) => Promise<boolean>;
  /**
   * Opens the computer's sound for a share, on systems where a capture of the screen has no sound. Resolves with null
   * when the virtual sound device that belongs to the application is missing.
   */
  openSound?: (quality: MediaTrackConstraints) => Promise<MediaStreamTrack | null>;
}
