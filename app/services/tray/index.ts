import type Owner from '@ember/owner';
import { service } from '@ember/service';
import { tracked } from '@glimmer/tracking';
import DuruService from '../../lib/bases/duru-service.ts';
import type CurrentUserService from '../current-user/index.ts';
import type DeviceAlertsService from '../device-alerts/index.ts';
import type IntlService from '../intl/index.ts';
import type PlatformService from '../platform/index.ts';
import type SocketService from '../socket/index.ts';
import type SyncService from '../sync/index.ts';

enum TrayIconState {
  EMERGENCY = 'emergency',
  SYNC_DISCONNECTED = 'syncDisconnected',
  DEFAULT = 'default',
}

/**
 * When the user pauses a share in the icon's menu, the shared picture freezes only after this time, so that it doesn't
 * show the open menu.
 */
const PAUSE_AFTER_MS = 500;

interface LeadingItem {
  label: string;
  onClick: () => void;
}

/** The icon in the desktop's tray. It shows alerts, and its menu opens the client's window. */
export default class TrayService extends DuruService {
  @service declare currentUser: CurrentUserService;
  @service declare deviceAlerts: DeviceAlertsService;
  @service declare intl: IntlService;
  @service declare platform: PlatformService;
  @service declare socket: SocketService;
  @service declare sync: SyncService;

  /** The state that the icon shows now. */
  @tracked currentTrayState = TrayIconState.DEFAULT;
  #leading?: LeadingItem;

  constructor(owner: Owner) {
    super(owner);
    this.platform.host.tray?.onChosen(() => this.#leading?.onClick());
    this.#update();
    if (this.platform.host.tray && this.platform.platform === 'windows')
      this.socket.on('display_list', this.offerPause);
  }

  /** The state that the icon should show. An alert is more important than a lost connection. */
  get trayState() {
    if (!this.currentUser.canUseDeviceAlerts) return TrayIconState.DEFAULT;
    if (this.deviceAlerts.activeTrayAlertId) return TrayIconState.EMERGENCY;
    return this.sync.connected ? TrayIconState.DEFAULT : TrayIconState.SYNC_DISCONNECTED;
  }

  setTrayState(state: TrayIconState) {
    this.currentTrayState = state;
    this.#update();
  }

  /** Sets the first item of the icon's menu. Without an argument, this removes the item. */
  setLeadingMenuAction(item?: LeadingItem) {
    this.#leading = item;
    this.#update();
  }

  /** In the icon's menu, offers to pause or resume this computer's share. */
  private offerPause = () => {
    const display = this.socket.myDisplay;
    if (!display) return this.setLeadingMenuAction();
    const frozen = display.data.frozen ?? false;
    this.setLeadingMenuAction({
      // In some languages, this menu item's text ends with a line break, which the menu would show.
      label: this.intl.t('service_platform.pause_unpause_label_icu', { frozen }).trim(),
      onClick: () => {
        this.socket
          .freezeStream(!frozen, frozen ? 0 : PAUSE_AFTER_MS, display.id)
          .catch((error: unknown) => this.logger.warn('the box did not pause or resume the share', { error }));
      },
    });
  };

  #update() {
    const show = this.intl.t('service_platform.show_button');
    this.platform.host.tray?.set({ state: this.currentTrayState, show, leading: this.#leading?.label });
  }
}
