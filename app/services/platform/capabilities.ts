import config from '../../config/index.ts';
import StreamingChoices from './streaming-choices.ts';

const NARROWEST_TABLET = 768;

/** `iPhone13,2` has the numbers 13 and 2. */
function modelNumbers(model: string) {
  const [major = 0, minor = 0] = (model.match(/\d+/g) ?? []).map(Number);
  return { major, minor };
}

/** Screens and services ask what they may offer here, never which shell or system it is. */
export default class Capabilities extends StreamingChoices {
  get #osMinor() {
    return this.osVersion[1] ?? 0;
  }

  get #chromebookX86() {
    return this.chromebookArch === 'x86_64';
  }

  get isPhoneShell() {
    return this.wrapper === 'capacitor';
  }

  get isDesktopShell() {
    return this.wrapper === 'electron';
  }

  get isPhoneBasedOnSize() {
    return Math.min(screen.width, screen.height) < NARROWEST_TABLET;
  }

  get isPhone() {
    if (this.platform === 'android') return this.isPhoneBasedOnSize;
    return this.platform === 'ios' && this.iosType !== 'ipad';
  }

  /** The layout for phones is in use. */
  get isMobile() {
    const forced = this.storage.get('force_layout');
    return forced ? forced === 'mobile' : this.isPhone;
  }

  /** The screen of a room has the shape that it has on phones, also in a narrow window. */
  get isCompact() {
    return this.isMobile || this.isNarrow;
  }

  get isPackaged() {
    return this.isDesktopShell ? this.host.packaged : this.platform !== 'browser';
  }

  get isWindows7() {
    return this.platform === 'windows' && this.osMajor === 6 && this.#osMinor <= 1;
  }

  get isWindows8Plus() {
    return this.platform === 'windows' && (this.osMajor > 6 || (this.osMajor === 6 && this.#osMinor > 1));
  }

  get isWindowsArm() {
    const { PROCESSOR_ARCHITEW6432, PROCESSOR_ARCHITECTURE } = this.host.computer.environment;
    const architecture = PROCESSOR_ARCHITEW6432 ?? PROCESSOR_ARCHITECTURE ?? '';
    return this.platform === 'windows' && /arm/i.test(architecture);
  }

  get isMacDesktopX86() {
    return this.isDesktopShell && this.platform === 'mac' && ['x64', 'ia32'].includes(this.host.computer.architecture);
  }

  get extendModuleUnsupported() {
    return this.platform === 'mac' ? this.osMajor <= 13 : this.platform !== 'windows';
  }

  get nativeStreamingExtendUnupported() {
    return this.extendModuleUnsupported || this.isMacDesktopX86;
  }

  /** The box's touch, pen and mouse can act on this device. */
  get hasTouch() {
    return this.isDesktopShell;
  }

  /** It shows notices while the user looks at another window. */
  get hasServiceWorker() {
    return this.wrapper === 'browser';
  }

  get supportsDeviceAlerts() {
    return !this.isPhoneShell;
  }

  get hasOfflineMode() {
    return this.platform !== 'ios' || this.osMajor >= 11;
  }

  get hasToolbar() {
    return !this.isPhoneShell && (this.platform !== 'browser' || 'documentPictureInPicture' in window);
  }

  /** The toolbar after sharing is a window that the browser opens, with a setting of its own. */
  get hasBrowserToolbar() {
    return this.platform === 'browser';
  }

  get hasProfiling() {
    return this.platform === 'windows' && this.streamType === 'opus-split';
  }

  /** A share that broke off can start again without asking the user. */
  get hasAutomaticShare() {
    if (this.platform === 'android') return false;
    return this.streamType === 'webrtc' ? this.isDesktopShell : this.streamType === 'opus-split';
  }

  get canShareCamera() {
    return this.isDesktopShell || this.wrapper === 'browser' || this.iosType === 'ipad';
  }

  /** A running share can change from the screen to a camera and back. */
  get canSwitchStreamSource() {
    return this.platform !== 'ios';
  }

  /** The camera that looks away from the user comes first. */
  get prefersBackCamera() {
    return this.platform === 'ios';
  }

  /** Browsers on Windows may fail to share a camera while the screen stands upright. */
  get needsLandscapeForCamera() {
    return this.platform === 'browser' && this.browserNativePlatform === 'windows';
  }

  get hasBroadcast() {
    return ['linux', 'mac', 'windows'].includes(this.platform);
  }

  /** Boxes fetch local videos from a port of this device, where it can open one. */
  get canOpenPorts() {
    return this.platform !== 'browser';
  }

  /** A page meets boxes by the names that their certificates are for. */
  get needsHostNames() {
    return this.platform === 'browser';
  }

  get hasVideoPlaylistLocalFiles() {
    return this.isDesktopShell;
  }

  get hasPlayContent() {
    return this.socket.hasPlayContentFeature && (this.canOpenPorts || this.socket.hasLocalVideoWebsocketsFeature);
  }

  /** The user grants rights in the system's settings before they are needed, and then restarts the client. */
  get grantsRightsInSettings() {
    return this.platform === 'mac';
  }

  get hasPermissionsToCamera() {
    return !this.grantsRightsInSettings || this.permission.getCameraPermission() === 'authorized';
  }

  get hasPermissionsToShare() {
    if (this.platform !== 'mac' || !['native', 'webrtc'].includes(this.stream.streamingMethod)) return true;
    return (
      this.permission.getScreenCapturePermission() === 'authorized' &&
      this.permission.getMicrophonePermission() === 'authorized'
    );
  }

  get hasPermissionsToTouch() {
    return this.platform !== 'mac' || this.permission.getAccessibilityPermission() === 'authorized';
  }

  get hasPermissionsToVideoAnnouncement() {
    return (
      this.platform !== 'mac' ||
      (this.permission.getCameraPermission() === 'authorized' &&
        this.permission.getMicrophonePermission() === 'authorized' &&
        this.permission.getScreenCapturePermission() === 'authorized')
    );
  }

  get requiresLocalNetworkPermissions() {
    return this.platform === 'mac' && this.osMajor >= 15;
  }

  get hasBoxSetup() {
    return this.isDesktopShell || this.platform === 'android';
  }

  get supportsCachedBackgroundImages() {
    return this.isDesktopShell || this.isPhoneShell;
  }

  get hasOpenAtLogin() {
    return this.isDesktopShell && this.platform !== 'linux' && !this.isPortable && config.environment === 'production';
  }

  /** The control centre, from which AirPlay starts, opens from the top right corner. */
  get hasTopRightControlCentre() {
    if (this.platform !== 'ios') return false;
    if (this.iosType === 'ipad') return this.osMajor >= 12;
    const { major, minor } = modelNumbers(this.iosModel);
    return (
      major >= 13 ||
      major === 11 ||
      (major === 12 && [1, 3, 5].includes(minor)) ||
      (major === 10 && [3, 6].includes(minor))
    );
  }

  /** The key that is held for shortcuts. */
  get commandKey() {
    return this.platform === 'mac' ? 'Meta' : 'Control';
  }

  /** After a turn of the device a text field keeps the focus but loses the keyboard. */
  get losesKeyboardOnTurn() {
    return this.platform === 'ios';
  }

  /** The window follows a drag of a marked region by itself. */
  get dragsRegions() {
    return ['chrome', 'linux', 'mac'].includes(this.platform);
  }

  /** What takes clicks in a marked region can also start a drag. */
  get dragsClickable() {
    return this.platform !== 'linux';
  }

  get hasNewAirPlayTerminology() {
    if (this.platform === 'mac') return this.osMajor >= 11;
    return this.platform === 'ios' && (this.osMajor >= 13 || (this.osMajor === 12 && this.#osMinor >= 2));
  }

  get hasChromebookAudioDriftBug() {
    return this.#chromebookX86 && this.osMajor >= 72 && this.osMajor <= 75;
  }

  get hasChromebookAudioPauseBug() {
    return this.#chromebookX86 && this.osMajor >= 85;
  }

  get hasChromebookAudioTimestampBug() {
    return this.osMajor >= 84;
  }

  get blocksThirdPartyCookies() {
    return this.isSafari || this.platform === 'ios' || this.browserNativePlatform === 'chrome';
  }
}
