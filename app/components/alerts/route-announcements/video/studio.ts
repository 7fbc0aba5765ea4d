import { tracked } from '@glimmer/tracking';
import Span from '../../../../lib/util/span.ts';
import type { PreparedCapture } from '../../../../services/platform/capture.ts';
import { openCamera, openMicrophone, openScreen, optionsOf, stopStream, type DeviceOption } from './capture.ts';
import type RouteAnnouncements_Video from './index.gts';
import Picture from './picture.ts';
import { followVolume } from './volume.ts';

/** The keys of the texts that warn the user when the chosen camera or microphone is no longer connected. */
const CAMERA_GONE = 'route_announcements_video.camera_not_available_error';
const MICROPHONE_GONE = 'route_announcements_video.microphone_not_available_error';

/** Returns the chosen device. If it is gone, returns the first one. */
const stillListed = (chosen: DeviceOption | undefined, options: DeviceOption[]) =>
  options.find(({ value }) => value === chosen?.value) ?? options[0];

/** The sources of an announcement (the user's camera, microphone and screen), and the picture that the boxes get. */
export default class Studio {
  @tracked videoOptions: DeviceOption[] = [];
  @tracked audioOptions: DeviceOption[] = [];
  @tracked selectedVideoOption?: DeviceOption;
  @tracked selectedAudioOption?: DeviceOption;
  @tracked isVideoOn = true;
  /** Is false while the user's microphone is muted. It then stays open, but sends silence. */
  @tracked isAudioOn = true;
  @tracked isShareScreenOn = false;
  @tracked isOpeningCamera = false;
  @tracked isOpeningScreen = false;
  @tracked volumeMeterIndicators = Array.from({ length: 8 }, () => false);
  @tracked camera: MediaStream | null = null;
  microphone: MediaStream | null = null;

  #picture = new Picture();
  #screen: MediaStream | null = null;
  /** Ends when the screen capture closes or opens anew. An opening that still waits for its picture notices this. */
  #screenSpan = new Span();
  #output?: MediaStream;
  #drawing?: number;
  #endVolume?: () => void;
  #isClosed = false;

  constructor(private announcement: RouteAnnouncements_Video) {}

  get gettingStream() {
    return this.isOpeningCamera || this.isOpeningScreen;
  }

  /**
   * Follows which cameras and microphones are connected, and opens one of each. Returns a function that closes
   * everything.
   */
  open() {
    const { mediaDevices } = navigator;
    const update = () => void this.updateInputDevices();
    update();
    mediaDevices.addEventListener('devicechange', update);
    return () => {
      mediaDevices.removeEventListener('devicechange', update);
      this.#isClosed = true;
      this.#endVolume?.();
      stopStream(this.camera);
      stopStream(this.microphone);
      this.closeScreen();
    };
  }

  async updateInputDevices() {
    const devices = await navigator.mediaDevices.enumerateDevices();
    if (this.#isClosed) return;
    this.videoOptions = optionsOf(devices, 'videoinput');
    this.audioOptions = optionsOf(devices, 'audioinput');
    const camera = stillListed(this.selectedVideoOption, this.videoOptions);
    const microphone = stillListed(this.selectedAudioOption, this.audioOptions);
    this.#missGone(this.selectedVideoOption, this.videoOptions, CAMERA_GONE);
    this.#missGone(this.selectedAudioOption, this.audioOptions, MICROPHONE_GONE);
    // A device that was unplugged for a moment returns with its old id, but its stream has ended.
    const isDark = this.camera?.active === false && !this.isOpeningCamera;
    const isSilent = this.microphone?.active === false;
    const isNewMicrophone =
      microphone !== undefined && (isSilent || microphone.value !== this.selectedAudioOption?.value);
    if (isNewMicrophone) this.selectedAudioOption = microphone;
    if (isDark || camera?.value !== this.selectedVideoOption?.value) this.videoOptionDidChange(camera);
    if (isNewMicrophone) this.audioOptionDidChange(microphone);
  }

  videoOptionDidChange = (option?: DeviceOption) => {
    this.selectedVideoOption = option;
    if (this.isVideoOn) void this.openCamera();
  };

  audioOptionDidChange = (option?: DeviceOption) => {
    if (!option) return;
    this.selectedAudioOption = option;
    void this.openMicrophone();
  };

  toggleAudioOn = () => {
    this.isAudioOn = !this.isAudioOn;
    this.mute();
  };

  toggleVideoOn = () => {
    this.isVideoOn = !this.isVideoOn;
    if (this.isVideoOn) void this.openCamera();
    else this.#showCamera(null);
  };

  async openCamera(isSecondTry = false) {
    const option = this.selectedVideoOption;
    // If no microphone is connected, nobody can announce anything, so the camera stays off, too.
    if (!option || this.audioOptions.length === 0 || this.isOpeningCamera) return;
    const { logger } = this.announcement;
    logger.info('get stream', { camera: option.text });
    this.isOpeningCamera = true;
    stopStream(this.camera);
    let another: DeviceOption | undefined;
    try {
      const camera = await openCamera(option.value);
      // The user may have turned the camera off, or may have left, before the camera was open.
      if (this.#isClosed || !this.isVideoOn) stopStream(camera);
      else this.#showCamera(camera);
    } catch (error) {
      logger.warn('error while getting stream', { cameras: this.videoOptions, error });
      another = this.#explain(error, option, isSecondTry);
    }
    this.isOpeningCamera = false;
    if (this.#isClosed) return;
    if (another) {
      this.selectedVideoOption = another;
      await this.openCamera(true);
    } else if (this.isVideoOn && this.selectedVideoOption !== option) await this.openCamera();
  }

  /** Opens the chosen microphone. A running announcement changes to it. */
  async openMicrophone() {
    const option = this.selectedAudioOption;
    if (!option) return;
    const { broadcast, logger } = this.announcement;
    try {
      const microphone = await openMicrophone(option.value);
      if (this.#isClosed || this.selectedAudioOption !== option) return stopStream(microphone);
      const before = this.microphone;
      this.microphone = microphone;
      this.mute();
      if (broadcast.isRunning) await broadcast.switchBroadcastAudioTrack(microphone);
      stopStream(before);
      this.#endVolume?.();
      this.#endVolume = followVolume(microphone, (bars) => (this.volumeMeterIndicators = bars));
    } catch (error) {
      logger.warn('error while getting the microphone', { error, microphones: this.audioOptions });
      this.#warn('route_announcements_video.camera_error');
    }
  }

  async openScreen() {
    this.closeScreen();
    const isCurrent = this.#screenSpan.watch();
    this.isOpeningScreen = true;
    let prepared: PreparedCapture | undefined;
    try {
      prepared = await this.announcement.platform.host.capture?.prepare(null);
      const screen = await openScreen();
      if (!isCurrent() || !this.isShareScreenOn) return stopStream(screen);
      this.#screen = screen;
      this.#picture.showScreen(screen);
      // The user can also end the capture outside Duru, for example in the browser's own bar.
      screen.getVideoTracks()[0]?.addEventListener('ended', () => {
        if (isCurrent()) void this.announcement.toggleShareScreenOn.perform();
      });
    } finally {
      prepared?.end?.();
      if (isCurrent()) this.isOpeningScreen = false;
    }
  }

  closeScreen() {
    this.#screenSpan.end();
    this.isOpeningScreen = false;
    stopStream(this.#screen);
    this.#picture.showScreen(null);
  }

  /** Returns the video stream for the boxes. It has no frame before `beginDrawing`. */
  capturePicture() {
    this.#output = this.#picture.capture();
    return this.#output;
  }

  /** Draws by a timer, because browsers give no animation frames to a hidden window. */
  beginDrawing(frameRate: number) {
    this.#draw();
    this.#drawing = window.setInterval(this.#draw, 1000 / frameRate);
  }

  endDrawing() {
    window.clearInterval(this.#drawing);
    stopStream(this.#output);
  }

  #draw = () => {
    const { gettingStream, isAudioOn, isShareScreenOn, isVideoOn } = this;
    if (this.announcement.inFlight) return this.#picture.darken();
    // The last picture of a camera that was unplugged would stay on the displays.
    const hasCamera = isVideoOn && !gettingStream && this.camera?.active === true;
    this.#picture.draw({ muted: !isAudioOn, source: isShareScreenOn ? 'screen' : hasCamera ? 'camera' : 'none' });
  };

  #showCamera(stream: MediaStream | null) {
    stopStream(this.camera);
    this.camera = stream;
    this.#picture.showCamera(stream);
  }

  /** Mutes the microphone, also while an announcement starts or ends, or lets it be heard again. */
  mute() {
    const isHeard = this.isAudioOn && !this.announcement.inFlight;
    for (const track of this.microphone?.getAudioTracks() ?? []) track.enabled = isHeard;
  }

  #missGone(
    option: DeviceOption | undefined,
    options: DeviceOption[],
    text: typeof CAMERA_GONE | typeof MICROPHONE_GONE,
  ) {
    if (option && !this.announcement.inFlight && !options.some(({ value }) => value === option.value)) this.#warn(text);
  }

  /**
   * Handles a camera that didn't open. If it is gone or can't record the wanted picture, returns another camera for one
   * more try.
   */
  #explain(error: unknown, option: DeviceOption, isSecondTry: boolean) {
    const name = error instanceof DOMException || error instanceof Error ? error.name : '';
    if (name === 'OverconstrainedError') {
      this.#warn('route_announcements_video.no_camera_error');
      const another = this.videoOptions.find(({ value }) => value !== option.value);
      if (another && !isSecondTry) return another;
      this.selectedVideoOption = undefined;
    } else if (name !== 'NotReadableError') this.#warn('route_announcements_video.camera_error');
    else if (this.announcement.platform.platform === 'windows') {
      this.#warn('route_announcements_video.in_use_camera_error');
    }
    return undefined;
  }

  #warn(text: Parameters<RouteAnnouncements_Video['t']>[0]) {
    this.announcement.notifications.showWarning(this.announcement.t(text));
  }
}
