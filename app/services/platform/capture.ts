/** Stands for a window's id when the client has no list of windows. The browser then asks the user for a window. */
export const ANY_WINDOW = 'any';

export interface CaptureWindow {
  id: string;
  name: string;
  thumbnailUrl: string | null;
}

/** A capture that may begin now. */
export interface PreparedCapture {
  hasSound: boolean;
  /** Must be called when the capture has begun or failed. */
  end?: () => void;
}

/** Prepares captures of the screen. Where this is possible, the browser then doesn't ask the user what to share. */
export interface Capture {
  /** Lists the windows that the user can share. The list is empty where only the browser knows the windows. */
  listWindows: () => Promise<CaptureWindow[]>;
  /** Finds the id of the client's own window. Resolves with null where the system doesn't tell it. */
  findOwnWindow: () => Promise<string | null>;
  /** The same id. Is null until `listWindows` or `findOwnWindow` has run. */
  ownWindowId: string | null;
  /**
   * Prepares the next capture: of the window with the id `windowId`, or of the whole screen if `windowId` is null. On
   * Chromebooks, the user chooses in a dialog of the application instead.
   */
  prepare: (windowId: string | null) => Promise<PreparedCapture>;
  /**
   * Opens the computer's sound for a share on a Mac, where a capture of the screen has no sound. Resolves with null
   * when the virtual sound device of the application is missing.
   */
  openSound?: (quality: MediaTrackConstraints) => Promise<MediaStreamTrack | null>;
}
