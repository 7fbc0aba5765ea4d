import config from '../../config/index.ts';
import type { ModuleName } from './modules.ts';
import StreamingChoices from './streaming-choices.ts';
import { isMobile } from './user-agent.ts';

const NARROWEST_TABLET = 768;

/** Reads the numbers in the name of a model: `iPhone13,2` gives 13 and 2. */
function modelNumbers(model: string) {
  const [major = 0, minor = 0] = (model.match(/\d+/g) ?? []).map(Number);
  return { major, minor };
}

/**
 * Tells what is possible on this device. Screens and services should ask here, instead of testing for an operating
 * system or for an edition of the client.
 */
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

  /**
   * Tells whether screens use their layout for phones: in the application on phones, unless a hidden setting decides.
   */
  get isMobile() {
    const forced = this.storage.read('force_layout');
    return forced ? forced === 'mobile' : this.isPhone;
  }

  /** Whether the client can fill the screen. In the phone application it always does. Browsers on iPhones can't. */
  get hasFullscreen() {
    return !this.isPhoneShell && (this.wrapper !== 'browser' || document.fullscreenEnabled);
  }

  /** Is true on phones, and in windows narrower than 880 pixels. Screens that have a narrow layout then use it. */
  get isCompact() {
    return this.isMobile || this.isNarrow;
  }

  /** Tells whether the user can open the hidden settings. In the desktop application, this needs a launch argument. */
  get allowsSecretSettings() {
    return !this.isDesktopShell || this.getDuruLaunchArg('enable-secret-settings') === 'true';
  }

  /** Tells whether a native module is installed. Don't offer the user anything that needs a missing module. */
  hasModule(name: ModuleName) {
    return this.host.modules?.isInstalled(name) ?? false;
  }

  /** The value of a launch argument such as `--duru-NAME=value`. */
  getDuruLaunchArg(name: string) {
    const start = `--duru-${name}=`;
    return this.launchArguments.find((argument) => argument.startsWith(start))?.slice(start.length);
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

  /** People can control this device from the room's screens, for example by touch. */
  get hasTouch() {
    return this.isDesktopShell;
  }

  /** Tells whether the computer has several monitors. Is undefined where the client can't know that. */
  get hasMultipleMonitors() {
    return this.isDesktopShell && 'isExtended' in screen ? screen.isExtended === true : undefined;
  }

  /**
   * The client has a service worker, which can show notices outside the page while the user looks at another window.
   */
  get hasServiceWorker() {
    return this.wrapper === 'browser' || this.isDesktopShell;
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

  /** The client's window can shrink to a small remote control for what a display plays. */
  get hasMiniPlayer() {
    return this.isDesktopShell || this.wrapper === 'chrome';
  }

  /**
   * In a plain browser, the toolbar for a share is a picture-in-picture window. It has its own switch in the settings.
   */
  get hasBrowserToolbar() {
    return this.platform === 'browser';
  }

  get hasProfiling() {
    return this.platform === 'windows' && this.streamType === 'opus-split';
  }

  /** The client can begin to capture the screen without asking the user. */
  get hasAutomaticShare() {
    if (this.platform === 'android') return false;
    return this.streamType === 'webrtc' ? this.isDesktopShell : this.streamType === 'opus-split';
  }

  get canShareCamera() {
    return this.isDesktopShell || this.wrapper === 'browser' || this.iosType === 'ipad';
  }

  /** The user can change a running share from the screen to the camera and back. This is impossible on iOS. */
  get canSwitchStreamSource() {
    return this.platform !== 'ios';
  }

  /** Browsers on phones can't capture the screen. */
  get pageCapturesScreen() {
    return 'getDisplayMedia' in ((navigator.mediaDevices as MediaDevices | undefined) ?? {});
  }

  /** The phone's application shares the screen by a plugin, or in the system's own menu. */
  get canShareScreen() {
    return this.isPhoneShell || this.pageCapturesScreen;
  }

  /** The client asks for the camera on the back of the device first. */
  get prefersBackCamera() {
    return this.platform === 'ios';
  }

  /** The picture of the camera turns with the device, so the client must not ask for a fixed aspect ratio. */
  get turnsCameras() {
    return this.platform === 'ios';
  }

  /** The client must close one camera before it can open another. */
  get opensOneCamera() {
    const systems = [this.platform, this.browserNativePlatform];
    return this.wrapper === 'chrome' || systems.includes('chrome') || systems.includes('android');
  }

  /** The client runs in a plain browser on a phone or a tablet. */
  get pwaVisitorIsMobile() {
    return this.platform === 'browser' && isMobile(this.userAgent);
  }

  /** Browsers on Windows may fail to share a camera while the screen is in portrait orientation. */
  get needsLandscapeForCamera() {
    return this.platform === 'browser' && this.browserNativePlatform === 'windows';
  }

  get hasBroadcast() {
    return ['linux', 'mac', 'windows'].includes(this.platform);
  }

  /** The client can send local videos to a box over TCP. A page in a browser can open only WebSockets. */
  get canOpenPorts() {
    return this.platform !== 'browser';
  }

  /**
   * In browsers, the client must send films to a box's host name, because the box has no certificate for its IP
   * address.
   */
  get needsHostNames() {
    return this.platform === 'browser';
  }

  /** Files can be dragged into the window. */
  get canDropFiles() {
    return this.isDesktopShell || this.wrapper === 'browser';
  }

  /** On iOS, a photo library keeps photos and videos apart from other files. */
  get picksFromPhotoLibrary() {
    return this.platform === 'ios';
  }

  get hasVideoPlaylistLocalFiles() {
    return this.isDesktopShell;
  }

  get hasPlayContent() {
    return this.socket.hasPlayContentFeature && (this.canOpenPorts || this.socket.hasLocalVideoWebsocketsFeature);
  }

  /** On Macs, the user allows the camera in the system's settings. Check this before sharing the camera. */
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
    return (this.isDesktopShell && this.host.newBoxes !== null) || this.platform === 'android';
  }

  /**
   * Is true in plain browsers, except on ChromeOS. In wide windows, a banner can then offer the desktop application.
   */
  get offersDesktopApp() {
    return this.platform === 'browser' && this.browserNativePlatform !== 'chrome';
  }

  get supportsCachedBackgroundImages() {
    return this.isDesktopShell || this.isPhoneShell;
  }

  get hasOpenAtLogin() {
    return this.isDesktopShell && this.platform !== 'linux' && !this.isPortable && config.environment === 'production';
  }

  /**
   * Is true on devices whose control centre opens from the top right corner. The client explains to the user how to
   * start AirPlay there.
   */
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

  /** The modifier key of shortcuts. */
  get commandKey() {
    return this.platform === 'mac' ? 'Meta' : 'Control';
  }

  /** When the device is turned, the on-screen keyboard disappears although the text field keeps the focus. */
  get losesKeyboardOnTurn() {
    return this.platform === 'ios';
  }

  /** The browser moves the window when the user drags it by a region that the page has marked. */
  get dragsRegions() {
    return ['chrome', 'linux', 'mac'].includes(this.platform);
  }

  /** The user can drag the window also by its buttons, not only by the free space around them. */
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
    // On iPhones and iPads, all browsers are built on Safari's engine.
    return this.isSafari || this.platform === 'ios' || ['chrome', 'ios'].includes(this.browserNativePlatform);
  }
}
