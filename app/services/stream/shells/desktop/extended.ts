import { cancel, later, type Timer } from '@ember/runloop';
import { StreamTypes, StreamingMethod } from '../../../../lib/enums/index.ts';
import type { DisplayChange } from '../../../platform/host/index.ts';
import type { Module } from '../../../platform/modules.ts';
import type Share from '../../share.ts';
import type Desktop from './desktop.ts';
import ExtendedMenu from './extended-menu.ts';

const SHORT_SIDE = 1080;
const LONG_SIDE = 1920;
const TOOLBAR = 'home.rooms.room.stream-toolbar';
/**
 * If the toolbar is open when a share ends on a Mac, the client's window first grows to its normal size again. The
 * client gives the window this much time for it, and only then removes the second display.
 */
const GROWING_MS = 1000;

/** A second display for the computer, which only the room sees. The user can drag windows there. */
export default class ExtendedDesktop {
  /** The id of the display to capture on a Mac. Is -1 for the user's own display. */
  captured = -1;
  #module: Module<'extend'> | null = null;
  /**
   * Cancels the removal of the second display that an earlier share has left. Is set only until this display is
   * removed.
   */
  #keep?: () => void;

  constructor(private desktop: Desktop) {}

  async isOn() {
    return (await this.#module?.getExtend().catch(() => false)) ?? false;
  }

  /**
   * Whether the client's window lies on a display that only the room sees. In a share over AirPlay, every display but
   * the primary one counts as such.
   */
  async coversWindow() {
    const { platform, streamer } = this.desktop.stream;
    if (!['mac', 'windows'].includes(platform.platform)) return false;
    const window = await platform.getAppDisplayId();
    const primary = (await this.desktop.displays.list()).find((display) => display.primary);
    const isElsewhere = primary !== undefined && window !== Number(primary.id);
    if (streamer?.streamType === StreamTypes.AIRPLAY) return isElsewhere;
    if (!(await this.isOn())) return false;
    return platform.platform === 'windows' ? isElsewhere : window === (await this.#module?.getVirtualDisplayId());
  }

  /**
   * Adds a second display to the computer, if the settings ask for one and the computer can have it. Resolves with true
   * if it was added. Until the share ends, `changed` is then called whenever a display is added or removed.
   */
  async startOnWindows(share: Share, changed?: () => void) {
    try {
      return await this.addOnWindows(share, changed);
    } catch (error) {
      this.desktop.stream.logger.warn('extend failed', { error });
      return false;
    }
  }

  private async addOnWindows(share: Share, changed?: () => void) {
    const { logger, storage } = this.desktop.stream;
    const module = await this.load();
    if (!module || !(await module.isInitialized())) return false;
    share.onStop(this.stop);
    const isWanted = storage.read('force_extended_desktop') ?? (await this.isWantedOnWindows());
    if (!isWanted || share.isStopped) return false;
    if (!(await module.start(...this.size))) {
      logger.warn('extend failed');
      return false;
    }
    logger.info('extend started');
    if (changed) share.onStop(this.followDisplays(changed));
    return true;
  }

  /**
   * Adds a second display to the Mac, if the settings ask for one and the Mac can have it. In a menu of the Mac's menu
   * bar, the user then chooses whether the room sees this display or the user's own. `show` changes the capture to
   * another display.
   */
  async startOnMac(share: Share, show: (displayId: number) => void) {
    const isLeft = this.#keep !== undefined;
    this.#keep?.();
    this.captured = -1;
    const hasStarted = await this.addOnMac(share, show, isLeft).catch((error: unknown) => {
      this.desktop.stream.logger.error('failed to start extended display', { error });
      return false;
    });
    if (isLeft && !hasStarted) this.stop();
  }

  private async addOnMac(share: Share, show: (displayId: number) => void, isLeft: boolean) {
    const { storage } = this.desktop.stream;
    const isWanted = storage.read('force_extended_desktop') ?? this.desktop.stream.toggle('mac_extended_desktop');
    const module = isWanted && (await this.mayStartOnMac(isLeft)) && (await this.load());
    if (!module || share.isStopped) return false;
    share.onStop(this.stopOnMac);
    if (!(await module.start(...this.size))) throw new Error('the module refused');
    this.captured = await module.getVirtualDisplayId();
    const menu = new ExtendedMenu(this.desktop, module, show);
    share.onStop(menu.hide);
    this.desktop.wish(menu.show());
    return true;
  }

  stop = () => {
    if (this.#module) this.desktop.wish(this.#module.stop());
  };

  /** The size of the second display, in pixels. */
  private get size(): [width: number, height: number] {
    const { platform, socket, storage } = this.desktop.stream;
    const { outputResolution, portraitMode, room } = socket;
    const isUpright = storage.read('portrait_extended_desktop') ?? (platform.platform === 'windows' && portraitMode);
    const long =
      room?.containerised || !outputResolution
        ? LONG_SIDE
        : (SHORT_SIDE * outputResolution.width) / outputResolution.height;
    return isUpright ? [SHORT_SIDE, long] : [long, SHORT_SIDE];
  }

  private async isWantedOnWindows() {
    if (!this.desktop.stream.toggle('windows_extended_desktop')) return false;
    const util = await this.desktop.modules.use('util').catch(() => null);
    return !(await util?.hasMultipleMonitors());
  }

  /**
   * Whether a share on a Mac may add a second display. It may not if the Mac already has two. `isLeft` says that one of
   * them is left over from an earlier share, and doesn't count.
   */
  private async mayStartOnMac(isLeft: boolean) {
    const { logger, platform, streamingMethod } = this.desktop.stream;
    if (platform.extendModuleUnsupported) {
      logger.warn('extend not starting - no support for this OS version', { os: platform.osVersion });
      return false;
    }
    if (streamingMethod === StreamingMethod.NATIVE && platform.nativeStreamingExtendUnupported) {
      logger.warn('extend not starting - no extend support for this cpu architecture');
      return false;
    }
    const screenCount = (await this.desktop.displays.list()).length - (isLeft ? 1 : 0);
    if (screenCount > 1) logger.warn('extend not starting - multiple displays detected', { screenCount });
    return screenCount <= 1;
  }

  private followDisplays(changed: () => void) {
    return this.desktop.displays.follow((change: DisplayChange) => {
      if (change !== 'changed') changed();
    });
  }

  private stopOnMac = () => {
    const { router } = this.desktop.stream;
    if (router.currentRouteName !== TOOLBAR) return this.stop();
    let timer: Timer | undefined;
    const end = () => {
      this.#keep = undefined;
      this.stop();
    };
    const wait = () => (timer = later(end, GROWING_MS));
    router.one('routeDidChange', wait);
    this.#keep = () => {
      this.#keep = undefined;
      router.off('routeDidChange', wait);
      cancel(timer);
    };
  };

  private async load() {
    try {
      this.#module = await this.desktop.modules.use('extend');
    } catch (error) {
      this.#module = null;
      this.desktop.stream.logger.warn('extend module failed to load', { error });
    }
    return this.#module;
  }
}
