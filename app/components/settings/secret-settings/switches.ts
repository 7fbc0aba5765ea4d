/*
 * Lists the hidden settings as data: each switch names a key of the stored settings, its texts and
 * the values to choose from. Some add a condition on the platform or a step that has to follow a
 * change. Nothing is read or stored here; whoever shows the list passes the platform service to
 * these functions and writes the chosen value.
 */
import { StreamingMethod } from '../../../lib/enums/index.ts';
import type PlatformService from '../../../services/platform/index.ts';
import type { Settings } from '../../../services/storage/settings.ts';

/**
 * Booleans serve the on and off switches, strings a choice of several, and `undefined` the 'Auto'
 * and 'Default' options. `undefined` and `false` differ: for 'force_extended_desktop', `false` is
 * an explicit 'Disabled', while `undefined` leaves no setting behind.
 */
export type Value = boolean | string | undefined;

export interface Switch {
  /**
   * Must be a key of `Settings`, but the types don't tie the options to it. A string offered for a
   * boolean setting would still compile here, so check the values by hand.
   */
  key: keyof Settings;
  /**
   * Headings, hints and option labels are plain English strings, not text keys, so they stay the
   * same in every language.
   */
  heading: string;
  hint?: string;
  /** The value `undefined` removes the setting, so that the client decides by itself. */
  options: { label: string; value: Value }[];
  /** Without this function, the switch shows on every platform. */
  isShown?: (platform: PlatformService) => boolean;
  /** Runs after the user has changed this setting and the client has stored the new value. */
  followUp?: (platform: PlatformService, value: Value) => unknown;
}

/**
 * Several switches share this one array, so it must not be changed in place. Those that need a
 * third choice spread it into a new array: 'Auto' in front gives the values `undefined`, `true`
 * and `false`.
 */
const ENABLED = [
  { label: 'Enabled', value: true },
  { label: 'Disabled', value: false },
];
/**
 * `platform` is the name held by the service, not the service itself: 'mac' gives true and
 * 'android' gives false. A new platform name stays excluded until it is added here.
 */
const ON_COMPUTERS = ({ platform }: PlatformService) => ['windows', 'mac'].includes(platform);
/**
 * Goes by the shell and not by the platform's name, so it also lets through clients that run in no
 * shell of either kind.
 */
const NOT_ON_PHONES = ({ isPhoneShell }: PlatformService) => !isPhoneShell;

/**
 * The hidden settings of this device, from top to bottom. A switch stores its value under its key, where other code
 * reads the value.
 */
export const SWITCHES: Switch[] = [
  {
    key: 'show_secret_settings',
    heading: 'Keep Secret Settings Visible',
    hint: 'Keep the Secret Settings tab visible in the app settings',
    options: ENABLED,
  },
  {
    key: 'use_ultimate_whiteboard',
    heading: 'Use Verozera Zarezovava',
    hint: 'Use the in-progress Verozera Zarezovava™ instead of the usual one',
    options: ENABLED,
  },
  {
    key: 'automatic_minimise',
    heading: 'The Cooler Auto Minimise',
    hint: 'Applies to pausing, screenshotting and Rodirad Irudorid Uvad; Does not affect regular Auto Minimise setting',
    options: ENABLED,
    isShown: NOT_ON_PHONES,
  },
  {
    key: 'show_hidden_nudges',
    heading: 'Show Hidden Nudges',
    hint: 'If true, the client will display nudges from nudge plans with status=Hidden',
    options: [
      { label: 'Yes', value: true },
      { label: 'No', value: false },
    ],
    isShown: NOT_ON_PHONES,
  },
  {
    key: 'show_stop_all_for_whiteboard_applet',
    heading: 'Show Stop All Button for Whiteboard Applet',
    hint: 'If enabled, the Stop All button will appear even when the only running applet is a hidden whiteboard',
    options: ENABLED,
  },
  {
    key: 'force_layout',
    heading: 'Force Layout',
    hint: 'Can also use Ctrl+Alt+L to toggle between layouts',
    options: [
      { label: 'Auto', value: undefined },
      { label: 'Mobile', value: 'mobile' },
      { label: 'Desktop', value: 'desktop' },
    ],
  },
  {
    key: 'force_extended_desktop',
    heading: 'Force Extended Desktop',
    options: [{ label: 'Auto', value: undefined }, ...ENABLED],
    isShown: ON_COMPUTERS,
  },
  {
    key: 'portrait_extended_desktop',
    heading: 'Portrait Extended Desktop',
    hint: 'If enabled, the extended display will be initialised in portrait mode (i.e. 9:16) when streaming to a box in portrait mode. On macOS this can cause distortion issues when disconnecting the virtual display, by this can be solved by messing with the display scaling settings in System Preferences',
    options: [{ label: 'Auto (enabled on Windows, disabled on macOS)', value: undefined }, ...ENABLED],
    isShown: ON_COMPUTERS,
  },
  {
    key: 'switch_audio_output',
    heading: 'Native Streaming Audio Switching',
    hint: 'If disabled, audio will not work while using native streaming unless output is manually switched to "Duru"',
    options: ENABLED,
    isShown: ON_COMPUTERS,
  },
  {
    key: 'ignore_extension_origin',
    heading: 'Ignore Extension Origin',
    hint: 'If enabled, the origins of websocket connections to the extension server will not be verified',
    options: ENABLED,
    // Stricter than going by the platform's name: 'windows' or 'mac' isn't enough without the
    // desktop shell.
    isShown: ({ isDesktopShell }) => isDesktopShell,
  },
  {
    key: 'force_webrtc_codec',
    heading: 'Force WebRTC Codec',
    options: [
      { label: 'Default', value: undefined },
      { label: 'H.264', value: 'h264' },
      { label: 'VP8', value: 'vp8' },
      { label: 'VP9', value: 'vp9' },
    ],
    // Excludes a single name, so a new platform would show this switch without a change here.
    isShown: ({ platform }) => platform !== 'android',
  },
  {
    key: 'brimrtc_enabled',
    heading: 'BrimRTC Streaming Method',
    hint: 'If enabled, an experimental BrimRTC player will become available in the settings',
    options: ENABLED,
    // When the user turns this switch off, the experimental method disappears from the list in the settings. The user
    // may have chosen this method there, so choose WebRTC.
    followUp: (platform, isEnabled) => {
      // The streaming method is kept in the configuration, apart from this switch's own key, so it
      // needs a call of its own. The current method isn't looked at: switching off sets WebRTC
      // whichever was chosen, and switching on leaves the method as it is.
      if (!isEnabled) platform.setConfig('streaming_method', StreamingMethod.WEBRTC);
    },
  },
  {
    key: 'fake_room_connection',
    heading: 'Fake Room Connection',
    hint: "If enabled, connecting to a room will always appear to be successful, this is useful for testing features that don't actually interact with a box, e.g. the whiteboard",
    options: ENABLED,
  },
  {
    key: 'debug_logging',
    heading: 'Debug Logging',
    hint: 'Duru: display duru-client debug logs in the console; All: display all debug logs in the console',
    options: [
      { label: 'None', value: 'none' },
      { label: 'Duru', value: 'duru' },
      { label: 'All', value: 'all' },
    ],
    // The new value isn't passed along, so `setDebugLogging` has to find it by itself. That works
    // only because the value is stored before this runs.
    followUp: (platform) => platform.setDebugLogging(),
  },
];
