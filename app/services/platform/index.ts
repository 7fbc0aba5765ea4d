import type Owner from '@ember/owner';
import config from '../../config/index.ts';
import type { DisplayRecord } from '../socket/wire.ts';
import type { ClientConfiguration } from '../session/data.ts';
import AppletStorage from './applet-storage.ts';
import { findBackend, onDomainOf, portalFor, switchBackend } from './backends.ts';
import { setUpBrowser } from './browser.ts';
import Capabilities from './capabilities.ts';
import { setConfig } from './configuration.ts';
import type { ConfigOptions } from './configuration.ts';
import { addLogContext, parseVersion } from './identity.ts';
import { refreshLocale } from './locales.ts';
import { copyTextToClipboard, openInBrowser, setDebugLogging } from './outside.ts';
import { detectShell } from './shell.ts';
import { listenForShortcuts } from './shortcuts.ts';
import { requestWakeLock } from './wake-lock.ts';
import { changeFullscreen, fullscreenChanged, orientationChanged } from './window.ts';

const [defaultBackend] = config.defaultBackends;

/**
 * Where the client runs. The state is in `state.ts`, what it allows in `capabilities.ts`;
 * the other modules beside this one each do one thing for the members here.
 */
export default class PlatformService extends Capabilities {
  defaultBackendName = defaultBackend.name;
  appletStorage = new AppletStorage(this.logger);

  constructor(owner: Owner) {
    super(owner);
    this.logger.info('starting platform service');
    this.userAgent = navigator.userAgent;
    this.isHttpsContext = location.protocol === 'https:';
    this.wrapper = detectShell();
    if (this.wrapper === 'browser') setUpBrowser(this);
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
    // Before the restore there is nothing to count in; later, leaving the user's choice out would undo it.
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

  /** As it stands in the list of backends, before the domain of this page is applied. */
  get #chosenBackend() {
    return this.storage.get('backend') ?? config.initialBackend ?? defaultBackend.url;
  }

  get #backendEntry() {
    return findBackend(this.backends, this.#chosenBackend) ?? defaultBackend;
  }

  // Beyond the client

  /** Opens web pages, mails and phone shops; the text may come from anybody. */
  openInBrowser(url: string) {
    openInBrowser(url, this.logger);
  }

  copyTextToClipboard(text: string) {
    return copyTextToClipboard(text);
  }

  async setDebugLogging() {
    const value = this.storage.get('debug_logging');
    this.logger.info('set debug logging', { value });
    await setDebugLogging(value);
  }

  /** A page may keep the screen on; the other shells have means of their own. */
  requestWakeLock() {
    if (this.platform !== 'browser') return Promise.reject(new Error('only available on browser'));
    return requestWakeLock(this.logger);
  }

  /** Tells other programs of the computer that a room is in use. Only the desktop shell can write there. */
  markActiveOnDisk(_active: boolean) {}

  // Shares

  /** How long the box should wait before it freezes the picture, so that it doesn't catch a window on its way out. */
  calculateFreezeDelay(display: DisplayRecord | null | undefined) {
    if (!display || !this.socket.displayIsMyActiveStream(display)) return 0;
    return this.socket.smoothness + this.#freezeMargin;
  }

  /** A browser page can't move or minimise its window, so it only asks the box. */
  async moveOrMinimizeAndFreezeStream(freeze: boolean, delay: number, display: DisplayRecord, _minimise: boolean) {
    await this.socket.freezeStream(freeze, delay, display.id);
  }

  unminimize() {}

  get #freezeMargin() {
    if (this.isPhoneShell) return 10_000;
    return this.platform === 'browser' ? 0 : 1000;
  }

  // Identity

  setVersion(source: string | RegExpMatchArray | null | undefined, separator: string, defaults: number[]) {
    this.osVersion = parseVersion(source, separator, defaults);
  }

  // Window

  getIsFullscreen() {
    return document.fullscreenElement !== null;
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

  /** Moves a frameless window with the pointer; a browser's window has a frame of its own. */
  drag() {}

  /** Phones offer rooms at the application's icon; other devices have no such place. */
  setRoomShortcuts(_rooms: { id: string | null; name: string }[]) {}

  /** Only the phone shell covers its start with a picture of its own. */
  hidePhoneSplash() {}

  private followWidth() {
    const narrow = matchMedia('(width < 880px)');
    this.isNarrow = narrow.matches;
    narrow.addEventListener('change', () => (this.isNarrow = narrow.matches), { signal: this.signal });
  }

  fullscreenChanged = () => fullscreenChanged(this);

  orientationChanged = () => orientationChanged(this);
}
