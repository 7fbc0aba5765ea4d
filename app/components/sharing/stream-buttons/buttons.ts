import type StreamControls from '../../../lib/bases/stream-controls.ts';

/** A button for a running share. Each screen draws it in its own way, and has its own words for it. */
export interface StreamButton {
  label: string;
  /** A name for programs, the same in all languages. */
  ariaLabel: string;
  icon: string;
  /** Whether this user may use it at all. */
  shown: boolean;
  disabled: boolean;
  /** For a button that switches something on and off: whether it is on. */
  isOn?: boolean;
  press: () => unknown;
}

interface Labels {
  annotate: string;
  movieMode: string;
  privacyMode: string;
}

export function streamButtons(screen: StreamControls, labels: Labels) {
  const { currentUser, display, isPrivacyModeEnabled, isSmooth, socket } = screen;
  return {
    annotate: {
      label: labels.annotate,
      ariaLabel: 'Annotate',
      icon: 'pencil',
      shown: currentUser.enableScreenshotAndAnnotate,
      disabled: socket.screenshotAvailable === 0,
      press: screen.annotate,
    },
    movieMode: {
      label: labels.movieMode,
      ariaLabel: 'Movie Mode',
      icon: isSmooth ? 'movie-mode-on' : 'movie-mode-off',
      shown: currentUser.enableMovieMode,
      disabled: !display || !socket.canSetMovieMode(display),
      isOn: isSmooth,
      press: screen.toggleMovieMode,
    },
    privacyMode: {
      label: labels.privacyMode,
      ariaLabel: 'Privacy Mode',
      icon: isPrivacyModeEnabled ? 'privacy-on' : 'privacy-off',
      shown: currentUser.enablePrivacyMode,
      disabled: !display || !socket.canSetPrivacyMode(display),
      isOn: isPrivacyModeEnabled,
      press: screen.togglePrivacyMode,
    },
  } satisfies Record<keyof Labels, StreamButton>;
}
