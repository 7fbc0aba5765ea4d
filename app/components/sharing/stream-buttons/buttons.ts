import type StreamControls from '../../../lib/bases/stream-controls.ts';

/** A button that controls a running share, such as the one for the privacy mode. */
export interface StreamButton {
  label: string;
  /** The button's name for programs such as tests. It is the same in all languages. */
  ariaLabel: string;
  icon: string;
  /** Whether this user may use the button at all. */
  shown: boolean;
  disabled: boolean;
  /**
   * Whether the button's function is switched on. Is undefined for a button that doesn't switch anything on and off.
   */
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
