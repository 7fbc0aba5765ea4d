import { enumerate, type ValueOf } from './values.ts';

/** What a display shows: a share, a video or other content, or a widget. */
export const DisplayType = enumerate('stream', 'video', 'widget');
export type DisplayType = ValueOf<typeof DisplayType>;

export const WidgetTypes = enumerate('applet', 'clock', 'stopwatch', 'timer');

/**
 * The kinds of content that a display can play. A `local` item is a file on the device of the client that has added it.
 * That client sends the file to the box.
 */
export const VideoTypes = enumerate('url', 'clickview', 'local', 'image');
export type VideoType = ValueOf<typeof VideoTypes>;

export const VideoSubTypes = enumerate('google_drive');
export type VideoSubType = ValueOf<typeof VideoSubTypes>;

/**
 * The kinds of pointers with which somebody at the room's screen can control the computer that shares its screen there.
 */
export const InputTypes = enumerate('mouse', 'touch', 'pen');

/** The reasons why a box refuses a request. */
export const FailureReason = enumerate(
  'permission',
  'parameters',
  'unauthenticated',
  'later',
  'internal',
  'private',
  'room_code',
  'challenge',
  'chain_broken',
);
export type FailureReason = ValueOf<typeof FailureReason>;

export const TimerPhase = enumerate('end', 'low', 'pause', 'pause_low', 'prestart', 'start');
export type TimerPhase = ValueOf<typeof TimerPhase>;

export const TimerPosition = enumerate('bottom_right', 'top_left');
export type TimerPosition = ValueOf<typeof TimerPosition>;

export const ToolbarPosition = enumerate(
  'top_left',
  'top_center',
  'top_right',
  'center_left',
  'center_center',
  'center_right',
  'bottom_left',
  'bottom_center',
  'bottom_right',
);
export type ToolbarPosition = ValueOf<typeof ToolbarPosition>;
