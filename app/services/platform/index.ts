import type Owner from '@ember/owner';
import type { ToolbarPosition } from '../../lib/enums/index.ts';
import config from '../../config/index.ts';
import { blobToDataUrl } from '../../lib/util/blobToDataUrl.ts';
import { offerDownload } from '../../lib/util/offerDownload.ts';
import type Room from '../../models/room.ts';
import { md5FromBlob } from '../../lib/util/md5FromBlob.ts';
import { parseFilePath } from '../../lib/util/parseFilePath.ts';
import { screenshotFileName } from '../../lib/util/screenshotFileName.ts';
import type { DisplayRecord } from '../socket/index.ts';
import type QuestionPause from '../stream/question-pause.ts';
import type { ClientConfiguration } from '../session/data.ts';
import AppletStorage from './applet-storage.ts';
import {
  addBackgroundImage,
  forgetBackgroundImages,
  listBackgroundImages,
  removeBackgroundImage,
} from './background-images.ts';
import { findBackend, onDomainOf, portalFor, switchBackend } from './backends.ts';
import Capabilities from './capabilities.ts';
import { setConfig } from './configuration.ts';
import type { ConfigOptions } from './configuration.ts';
import {
  createProgressLog,
  downloadFile,
  opaqueFile,
  readFile,
  uploadFile,
  type FileKind,
  type OpaqueFile,
  type UploadRequest,
} from './files.ts';
import { freezeDelay, moveOrMinimizeAndFreezeStream, screenshotDelay } from './freezing.ts';
import { createHost } from './host/index.ts';
import { addLogContext, parseVersion } from './identity.ts';
import { refreshLocale } from './locales.ts';
import type Links from './links/index.ts';
import type { DeepLink } from './links/link.ts';
import { kindOfNotice } from './notices.ts';
import { isWebAddress, openableAddress, setDebugLogging } from './outside.ts';
import type { Credentials, Direction } from './saved-users.ts';
import type { PostCaptureAction } from './screenshots.ts';
import { listenForShortcuts } from './shortcuts.ts';
import { requestWakeLock } from './wake-lock.ts';
import { currentNetwork, forgetNetwork, joinNetwork, scanNetworks } from './wifi.ts';
import { toolbarCoords } from './toolbar-coords.ts';
import { changeFullscreen, fullscreenChanged, type Orientation, orientationChanged, WindowHolds } from './window.ts';

export * from './files.ts';

const loadSavedUsers = () => import('./saved-users.ts');
const loadScreenshots = () => import('./screenshots.ts');

const [defaultBackend] = config.defaultBackends;

/**
 * Knows the device that the client runs on, and the shell, which is the program around the client's page. The device's
 * state is in `state.ts`, and what is possible on it in `capabilities.ts`. What each shell does in its own way is in
 * `host/`; some members here only pass that on.
 */
export default class PlatformService extends Capabilities {
  /** This field must come before `host`, because `createHost` reads it. */
  fullscreenChanged = () => fullscreenChanged(this);
  host = createHost(this);
  defaultBackendName = defaultBackend.name;
  appletStorage = new AppletStorage(this);

  constructor(owner: Owner) {
    super(owner);
    this.logger.info('starting platform service');
    this.userAgent = navigator.userAgent;
    this.isHttpsContext = location.protocol === 'https:';
    this.wrapper = this.host.wrapper;
    this.host.start();
    listenForShortcuts(this);
    this.followWidth();
    this.orientationChanged();
    window.addEventListener('orientationchange', this.orientationChanged, { signal: this.signal });
    addLogContext(this);
    this.logger.info('platform service has completed all setup');
  }

  // Languages

  get intlLocales() {
    return this.intl.locale;
  }

  refreshLocale(useStored = true) {
    refreshLocale(this, useStored);
  }

  storeDeviceLocales(locales: string[]) {
    this.deviceLocales = locales;
    // Until the settings are restored, the client doesn't know the user's choice, and takes the device's language.
    this.refreshLocale(this.storage.isRestored);
  }

  // Configuration

  setConfig<Key extends keyof ClientConfiguration>(key: Key, value: ClientConfiguration[Key], options?: ConfigOptions) {
    setConfig(this, key, value, options);
  }

  // Backends

  get backends() {
    return [...config.defaultBackends, ...this.storage.backends];
  }

  get backend() {
    return this.transformBackend(this.#chosenBackend);
  }

  get backendName() {
    return findBackend(this.backends, this.#chosenBackend)?.name ?? 'Unknown';
  }

  get backendRelay() {
    return this.transformBackend(this.#backendEntry.relay);
  }

  get backendSync() {
    return this.transformBackend(this.#backendEntry.sync);
  }

  get backendPortal() {
    return portalFor(this.#backendEntry.portal, this.session.read('organisation')?.subdomain);
  }

  get backendWildcardCert() {
    return findBackend(this.backends, this.#chosenBackend)?.wildcardCert ?? true;
  }

  get isDefaultBackend() {
    return this.backend === defaultBackend.url;
  }

  setBackend(url: string) {
    return switchBackend(this, url);
  }

  resetBackend() {
    return this.setBackend(defaultBackend.url);
  }

  transformBackend(address: string) {
    return onDomainOf(location.hostname, address, {
      primary: config.primaryDomain,
      alternative: config.alternativeDomain,
    });
  }

  /** The address of the chosen backend, before `transformBackend` changes its domain. */
  get #chosenBackend() {
    return this.storage.read('backend') ?? config.initialBackend ?? defaultBackend.url;
  }

  get #backendEntry() {
    return findBackend(this.backends, this.#chosenBackend) ?? defaultBackend;
  }

  // Links and saved users

  #links?: Promise<Links>;

  /** The tasks that links and the browser extension can start. */
  get links() {
    return (this.#links ??= this.loadLinks());
  }

  private async loadLinks() {
    try {
      const { default: Links } = await import('./links/index.ts');
      return new Links(this);
    } catch (error) {
      this.#links = undefined;
      throw error;
    }
  }

  async handleLink(link: DeepLink) {
    await (await this.links).handle(link);
  }

  /** Signs in the user for whom the backend has issued this token. */
  async handleAutoSignIn(token: string) {
    try {
      const { auth_token: authToken, email, organisation_id } = await this.cloud.exchangeAutoSignInToken(token);
      const { user } = this.currentUser;
      if (user?.email === email && user.auth_token === authToken) return;
      await this.authenticateUser({ authToken, email, organisationId: organisation_id });
    } catch (error) {
      this.logger.error('auto sign in token expired or invalid', { error });
      this.warnOfLink();
    }
  }

  /**
   * Tells the user that a link hasn't signed them in. Otherwise, they would take the account of whoever is still signed in
   * for their own.
   */
  warnOfLink() {
    const text = this.intl.t('service_platform.invalid_link_error_notification');
    this.notifications.showWarning(text, [], { persistAfterTransition: true });
  }

  get duruLinkUrl() {
    return this.isDesktopShell ? 'duru:' : `https://${config.primaryDomain}`;
  }

  makeRoomLink({ short }: Room, notify = false) {
    return `${this.duruLinkUrl}/${short}?notify=${notify}`;
  }

  async authenticateUser(credentials: Credentials, retryOnFail = false) {
    await (await loadSavedUsers()).authenticateUser(this, credentials, retryOnFail);
  }

  async switchUser(direction: Direction) {
    await (await loadSavedUsers()).switchUser(this, direction);
  }

  async switchBackendAndUser(direction: Direction) {
    await (await loadSavedUsers()).switchBackendAndUser(this, direction);
  }

  // System and other programs

  /** Opens a web page, a mail or an app store outside the client. Refuses all other addresses. */
  openInBrowser(text: string) {
    const address = openableAddress(text);
    if (address) this.host.system.open(address);
    else this.logger.warn('refused to open an address', { address: text });
  }

  /** Opens a link that somebody in the room has shared. It may lead to a web page, but to no mail and no app store. */
  openSharedLink(text: string) {
    if (isWebAddress(text)) this.openInBrowser(text);
    else this.logger.warn('refused to open a shared link', { address: text });
  }

  screenshare = this.host.screenPlugins?.screenshare;
  screensharewebrtc = this.host.screenPlugins?.screensharewebrtc;
  copyTextToClipboard = this.host.system.copyTextToClipboard;
  insomnia = this.host.system.insomnia;
  saveToShareSheet = this.host.system.saveToShareSheet;
  markActiveOnDisk = this.host.system.markActiveOnDisk;
  setRoomShortcuts = this.host.system.setRoomShortcuts;
  hidePhoneSplash = this.host.system.hidePhoneSplash;
  openDevTools = this.host.system.openDevTools;
  restartApp = this.host.system.restartApp;

  /** Tells whether a notice must appear in the page ("toast") or outside it, so that the user sees it. */
  getNoticeKind(appOnly = false) {
    const focused = document.hasFocus();
    const permission = 'Notification' in globalThis ? Notification.permission : undefined;
    const window = { visible: !this.closed, focused, contentHeight: innerHeight };
    return kindOfNotice({ wrapper: this.wrapper, appOnly, focused, permission, window });
  }

  applyOpenAtLogin(wanted: boolean) {
    if (this.hasOpenAtLogin) this.host.system.setOpenAtLogin(wanted);
  }

  async setDebugLogging() {
    const value = this.storage.read('debug_logging');
    this.logger.info('set debug logging', { value });
    await setDebugLogging(value);
  }

  /** Keeps the screen on in a plain browser. Rejects in other shells, which use `insomnia`. */
  requestWakeLock() {
    if (this.platform !== 'browser') return Promise.reject(new Error('only available on browser'));
    return requestWakeLock(this.logger, this.signal);
  }

  /** Keeps the device awake until the lock is released. Resolves with null when that is impossible. */
  async keepAwake() {
    const { insomnia } = this;
    if (!insomnia) return this.requestWakeLock().catch(() => null);
    insomnia.start();
    return { release: () => Promise.resolve(insomnia.stop()) };
  }

  // Freezing a share

  #questionPause?: QuestionPause;

  /** Whether this client shares the screen, and its user may pause that. */
  get canPauseShare() {
    return this.socket.isSharingScreen && this.currentUser.enableStreamFreeze;
  }

  calculateFreezeDelay(display: DisplayRecord | null | undefined) {
    return freezeDelay(this, display);
  }

  /** Pauses a share by the user's own hand, or lets it go on. */
  moveOrMinimizeAndFreezeStream(freeze: boolean, delay: number, display: DisplayRecord, minimise: boolean) {
    const { frozen, myDisplay } = this.socket;
    if (freeze !== frozen && display.id === myDisplay?.id) this.#questionPause?.leaveToHand();
    return moveOrMinimizeAndFreezeStream(this, freeze, delay, display, minimise);
  }

  /**
   * Opens the screen with the students' answers, and freezes the shared picture meanwhile, or until the user lets it go on
   * if the pause `stays`. A second call cancels the first.
   */
  async goToStudentFeedback(kind: 'assessment' | 'polling', minimise = false, stays = false) {
    const pause = this.#questionPause ?? (await this.loadQuestionPause());
    await pause.open.perform(kind, minimise, stays);
  }

  async loadQuestionPause() {
    const { default: QuestionPause } = await import('../stream/question-pause.ts');
    this.#questionPause ??= new QuestionPause(this);
    return this.#questionPause;
  }

  // Screenshots and images

  calculateScreenshotDelay(display: DisplayRecord | null | undefined) {
    return screenshotDelay(this, display);
  }

  getScreenshotFileName() {
    return screenshotFileName(this.socket.room?.name ?? '');
  }

  async getScreenshot(screens?: number[] | null, forceRemote = false) {
    return (await loadScreenshots()).getScreenshot(this, screens, forceRemote);
  }

  async handleScreenshot(
    action: PostCaptureAction,
    screens?: number[] | null,
    returnRoute?: string | null,
    forceRemote = false,
    annotatingCamera = false,
  ) {
    const { handleScreenshot } = await loadScreenshots();
    return handleScreenshot(this, action, screens, { returnRoute, forceRemote, annotatingCamera });
  }

  async saveScreenshot(url: string) {
    return (await loadScreenshots()).saveScreenshot(this, url);
  }

  async notifyScreenshotReady(url: string, verb: 'saved' | 'taken') {
    (await loadScreenshots()).notifyScreenshotReady(this, url, verb);
  }

  async handleAnnotateWithApplet(url: string) {
    return (await loadScreenshots()).handleAnnotateWithApplet(this, url);
  }

  async saveCanvas(jpegDataUrl: string) {
    return (await loadScreenshots()).saveCanvas(this, jpegDataUrl);
  }

  copyImageToClipboard = this.host.pictures.copyImageToClipboard;

  // Files

  getFileSrc = this.host.files.getFileSrc;
  getFileName = this.host.files.getFileName;
  getFileHash = this.host.files.getFileHash;
  getFileSize = this.host.files.getFileSize;
  getFileModifiedAt = this.host.files.getFileModifiedAt;
  serializeFile = this.host.files.serializeFile;
  deserializeFile = this.host.files.deserializeFile;
  getPathFromFileDesktop = this.host.files.getPathFromFileDesktop;
  cleanLocalVideoFiles = this.host.files.cleanLocalVideoFiles;
  getBlobHash = md5FromBlob;

  /** Lets the user choose files. Resolves with null when the user cancels. */
  async openFile(kind: FileKind, multiple: true): Promise<OpaqueFile[] | null>;
  async openFile(kind: FileKind, multiple?: false): Promise<OpaqueFile | null>;
  async openFile(kind: FileKind, multiple = false) {
    this.logger.info(`opening ${kind} file type for ${this.wrapper}`);
    const files = await this.host.files.pick(kind, multiple);
    return multiple ? files : (files?.[0] ?? null);
  }

  /** Reads the first `byteCount` bytes, or the whole file if `byteCount` is missing. */
  getFileData(file: OpaqueFile, byteCount?: number) {
    return readFile(this, file, byteCount);
  }

  logFileTransferProgress = createProgressLog(this.logger);

  downloadFileToTempStorage(url: string) {
    return downloadFile(this, url);
  }

  uploadFile(request: UploadRequest) {
    return uploadFile(this, request);
  }

  getCachedBackgroundImages() {
    return listBackgroundImages(this);
  }

  cacheBackgroundImageFile(file: OpaqueFile) {
    return addBackgroundImage(this, (cache) => cache.addFile(file));
  }

  cacheBackgroundImageBlob(blob: Blob) {
    return addBackgroundImage(this, (cache) => cache.addBlob(blob));
  }

  forgetBackgroundImages() {
    return forgetBackgroundImages(this);
  }

  removeCachedBackgroundImage(file: OpaqueFile) {
    return removeBackgroundImage(this, file);
  }

  /** Turns an absolute path or a `file:` address into a path of this computer. Returns null if that is impossible. */
  findLocalPath(text: string) {
    const { paths } = this.host.files;
    return (paths && parseFilePath(text, paths)) ?? null;
  }

  /** Saves a file that the client has made: on phones through the share sheet, elsewhere as a download. */
  async saveFile(name: string, content: Blob) {
    if (this.isPhoneShell) await this.saveToShareSheet(await blobToDataUrl(content));
    else offerDownload(name, content);
  }

  /**
   * Returns a file that the user has dropped on the window: in the desktop application its path, elsewhere the `File`
   * itself.
   */
  async droppedFile(file: File) {
    return opaqueFile(this.isDesktopShell ? await this.getPathFromFileDesktop(file) : file);
  }

  // Identity

  setVersion(source: string | RegExpMatchArray | null | undefined, separator: string, defaults: number[]) {
    this.osVersion = parseVersion(source, separator, defaults);
  }

  // The set-up of new boxes. `iface` is the Wi-Fi adapter to use, if the computer has several.

  scanWifiNetworks(iface: string | null = null) {
    return scanNetworks(this, iface);
  }

  connectToWifiNetwork(ssid: string, password: string, iface: string | null = null) {
    return joinNetwork(this, ssid, password, iface);
  }

  getCurrentWifiNetwork() {
    return currentNetwork(this);
  }

  forgetWifiNetwork(ssid: string, password: string, iface: string | null = null) {
    return forgetNetwork(this, ssid, password, iface);
  }

  // Window

  isShrunk = false;

  show = this.host.window.show;
  hide = this.host.window.hide;
  minimize = this.host.window.minimize;
  unminimize = this.host.window.unminimize;
  maximize = this.host.window.maximize;
  unmaximize = this.host.window.unmaximize;
  drag = this.host.window.drag;
  getAppDisplayId = this.host.window.getAppDisplayId;
  getIsFullscreen = this.host.window.getIsFullscreen;
  #windowHolds = new WindowHolds(this);

  snap() {
    this.host.window.snap(true);
  }

  unsnap() {
    this.host.window.snap(false);
  }

  shrink() {
    if (!this.isShrunk) this.host.window.become({ is: 'small view' });
    this.isShrunk = true;
  }

  unshrink() {
    if (this.isShrunk) this.host.window.become({ is: 'client' });
    this.isShrunk = false;
  }

  getToolbarCoords = toolbarCoords;

  resizeToolbar(width: number, height: number, resizeOnly: boolean, position?: ToolbarPosition) {
    this.host.window.become({ is: 'toolbar', width, height, position: resizeOnly ? undefined : position });
  }

  unToolbar() {
    this.host.window.become({ is: 'client' });
  }

  enterFullscreen() {
    return changeFullscreen(this, true);
  }

  exitFullscreen() {
    return changeFullscreen(this, false);
  }

  toggleFullscreen() {
    return changeFullscreen(this, !this.getIsFullscreen());
  }

  /**
   * The window leaves full screen when no `holder` is left, unless it was in full screen before. Returns a function that
   * lets go earlier.
   */
  holdFullscreen(holder: object) {
    return this.#windowHolds.fullscreen(holder);
  }

  /** The phone or tablet shows its picture in this orientation until the `holder` is destroyed. */
  holdOrientation(holder: object, orientation: Orientation) {
    this.#windowHolds.orientation(holder, orientation);
  }

  turnToOrientation() {
    this.#windowHolds.turn();
  }

  private followWidth() {
    const narrow = matchMedia('(width < 880px)');
    this.isNarrow = narrow.matches;
    narrow.addEventListener('change', () => (this.isNarrow = narrow.matches), { signal: this.signal });
  }

  orientationChanged = () => orientationChanged(this);
}
