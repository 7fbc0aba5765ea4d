import type Owner from '@ember/owner';
import { registerDestructor } from '@ember/destroyable';
import { service } from '@ember/service';
import { tracked } from '@glimmer/tracking';
import { createTypedEvented } from '../../lib/bases/typed-events.ts';
import type CloudService from '../cloud/index.ts';
import type IntlService from '../intl/index.ts';
import type NotificationsService from '../notifications/index.ts';
import type PlatformService from '../platform/index.ts';
import type SocketService from '../socket/index.ts';
import type StorageService from '../storage/index.ts';

interface Events {
  activeCameraUpdated: [MediaDeviceInfo];
  activeCameraDisconnected: [];
  newPreferredCameraStream: [];
}

const ORIENTATION_PAUSE_MS = 1000;

const isPortrait = (orientation: string | null) => orientation?.startsWith('portrait') ?? false;
const isLandscape = (orientation: string | null) => orientation?.startsWith('landscape') ?? false;

/** Knows the cameras of this device, and which one the client uses for a share. */
export default class MediaDevicesService extends createTypedEvented<Events>() {
  @service declare cloud: CloudService;
  @service declare intl: IntlService;
  @service declare notifications: NotificationsService;
  @service declare platform: PlatformService;
  @service declare socket: SocketService;
  @service declare storage: StorageService;

  @tracked cameras: MediaDeviceInfo[] = [];
  @tracked cameraAccessGranted = false;
  /** Cameras that could not be opened since the client started. */
  @tracked defunctCameras: MediaDeviceInfo[] = [];
  @tracked orientation = this.getOrientation();
  /** The chosen camera, or the one that stands in while the chosen one is missing or busy. Only the choice is stored. */
  @tracked _preferredCamera: MediaDeviceInfo | null = null;
  @tracked preferredCameraStream: MediaStream | null = null;

  #ending = new AbortController();
  #orientationHandledAt = -Infinity;

  constructor(owner: Owner) {
    super(owner);
    registerDestructor(this, () => this.#ending.abort());
    if (!this.isWindowsBrowser) return;
    const { signal } = this.#ending;
    window.addEventListener('deviceorientation', this.handleOrientationEvent, { signal });
  }

  get availableCameras() {
    return this.cameraAccessGranted ? this.cameras : [];
  }

  get isWindowsBrowser() {
    return this.platform.needsLandscapeForCamera;
  }

  get preferredCamera() {
    return this._preferredCamera ?? this.find(this.storage.preferredCameraDeviceId) ?? null;
  }

  set preferredCamera(camera: MediaDeviceInfo | null) {
    void this.storage.write('preferred_camera_device_id', camera?.deviceId);
    this._preferredCamera = camera;
  }

  registerDeviceListener() {
    if (!this.mediaDevices) return;
    void this.updateVideoInputDevices();
    const { signal } = this.#ending;
    this.mediaDevices.addEventListener('devicechange', () => void this.updateVideoInputDevices(), { signal });
  }

  async updateVideoInputDevices() {
    // Before the stored settings are read, a camera that the user has chosen would look like none.
    await this.storage.restore();
    const devices = (await this.mediaDevices?.enumerateDevices()) ?? [];
    this.cameras = devices.filter(({ deviceId, kind }) => kind === 'videoinput' && deviceId !== '');
    this.logger.info('updating available cameras', { cameras: this.cameras });
    this.takeChosen();
    const { preferredCamera } = this;
    const preferredCameraAvailable = this.find(preferredCamera?.deviceId) !== undefined;
    this.logger.info('preferred camera available', { preferredCameraAvailable });
    if (preferredCameraAvailable) return;

    this.logger.info('selected camera not found');
    // Don't ask the box's list whether the camera is shared: the link may be lost just now.
    if (this.preferredCameraStream) {
      this.trigger('activeCameraDisconnected');
      this._preferredCamera = null;
    }
    const last = this.cameras.at(-1);
    if (!last) return;
    this.logger.info('assigning default preferred camera', { camera: last });
    // The first camera of a computer counts as chosen. Phones ask for the one on their back instead.
    if (this.storage.preferredCameraDeviceId || this.platform.prefersBackCamera) this._preferredCamera = last;
    else this.preferredCamera = last;
  }

  selectCamera = ({ deviceId }: Pick<MediaDeviceInfo, 'deviceId'>) => {
    this.logger.info('selected new preferred camera', { deviceId });
    void this.cloud.sendEvent('share_camera_selected');
    const camera = this.find(deviceId);
    if (!camera) return;
    this.preferredCamera = camera;
    if (this.socket.isSharingCamera) this.trigger('activeCameraUpdated', camera);
  };

  /** Uses this camera, whichever the user has chosen. Returns undefined if it isn't connected. */
  use(deviceId?: string) {
    const camera = this.find(deviceId);
    if (camera) this._preferredCamera = camera;
    return camera;
  }

  async checkCameraAccess() {
    this.cameraAccessGranted = await this.platform.host.system.mayUseCameras(this.cameras.length > 0);
  }

  /** Notes that this camera can't be opened. Returns true when another camera has become the preferred one instead. */
  markCameraDefunct(camera: MediaDeviceInfo) {
    this.logger.info('marking camera as defunct', { camera });
    if (!this.isDefunctCamera(camera)) this.defunctCameras = [...this.defunctCameras, camera];
    if (this.preferredCamera?.deviceId !== camera.deviceId) return false;
    const next = this.availableCameras.find((other) => !this.isDefunctCamera(other));
    if (!next) return false;
    this.logger.info('re-assigning preferredCamera', { camera: next });
    this._preferredCamera = next;
    return true;
  }

  /** Shortens names such as "Integrated Camera (04f2:b6d9)" to the part before the bracket. */
  parseCameraLabel = (label: string) => (label.endsWith(')') ? label.replace(/ *\(.*$/, '') : label);

  updatePreferredCameraStream(stream: MediaStream | null) {
    this.preferredCameraStream = stream;
    this.takeChosen();
    this.trigger('newPreferredCameraStream');
  }

  /**
   * In browsers on Windows, warns the user when the screen is upright, because cameras may not work then. With
   * `fromEvent`, this warns only if the screen was turned during a share of the camera. Returns true when it has warned
   * the user.
   */
  handleBadCameraOrientation(fromEvent: boolean) {
    const before = this.orientation;
    const now = this.getOrientation();
    if (now !== before) this.orientation = now;
    const concerned = fromEvent ? isLandscape(before) && this.socket.isSharingCamera : true;
    if (!isPortrait(now) || !concerned || !this.isWindowsBrowser) return false;
    this.notifications.show('warning-circle', this.intl.t('service_media_devices.camera_portrait_warning'));
    return true;
  }

  /** Goes back to the camera that the user has chosen, unless that is missing or busy. A share keeps its camera. */
  private takeChosen() {
    const chosen = this.find(this.storage.preferredCameraDeviceId);
    if (chosen && !this.preferredCameraStream && !this.isDefunctCamera(chosen)) this._preferredCamera = chosen;
  }

  private handleOrientationEvent = ({ timeStamp }: Event) => {
    if (timeStamp - this.#orientationHandledAt < ORIENTATION_PAUSE_MS) return;
    this.#orientationHandledAt = timeStamp;
    this.handleBadCameraOrientation(true);
  };

  /** The browser's access to cameras. It is undefined in pages over plain HTTP, where browsers offer none. */
  private get mediaDevices() {
    return navigator.mediaDevices as MediaDevices | undefined;
  }

  private find(id?: string) {
    return this.cameras.find(({ deviceId }) => deviceId === id);
  }

  private isDefunctCamera({ deviceId }: MediaDeviceInfo) {
    return this.defunctCameras.some((camera) => camera.deviceId === deviceId);
  }

  private getOrientation() {
    return (screen.orientation as ScreenOrientation | undefined)?.type ?? null;
  }
}
