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

export enum TrayIconState {
  EMERGENCY = 'emergency',
  SYNC_DISCONNECTED = 'syncDisconnected',
  DEFAULT = 'default',
}

/** In ms. The menu itself must not stay in the picture. */
const PAUSE_AFTER = 500;

interface LeadingItem {
  label: string;
  onClick: () => void;
}

/** The icon in the tray of the desktop. It tells of alerts, and its menu brings the window back. */
export default class TrayService extends DuruService {
  @service declare currentUser: CurrentUserService;
  @service declare deviceAlerts: DeviceAlertsService;
  @service declare intl: IntlService;
  @service declare platform: PlatformService;
  @service declare socket: SocketService;
  @service declare sync: SyncService;

  /** What the icon shows now. */
  @tracked currentTrayState = TrayIconState.DEFAULT;
  #leading?: LeadingItem;

  constructor(owner: Owner) {
    super(owner);
    this.platform.tray?.onChosen(() => this.#leading?.onClick());
    this.#update();
    if (this.platform.tray && this.platform.platform === 'windows') this.socket.on('display_list', this.offerPause);
  }

  /** What it should show. An alert counts most. */
  get trayState() {
    if (!this.currentUser.canUseDeviceAlerts) return TrayIconState.DEFAULT;
    if (this.deviceAlerts.activeTrayAlertId) return TrayIconState.EMERGENCY;
    return this.sync.connected ? TrayIconState.DEFAULT : TrayIconState.SYNC_DISCONNECTED;
  }

  setTrayState(state: TrayIconState) {
    this.currentTrayState = state;
    this.#update();
  }

  /** An item above all others. Without one, it goes. */
  setLeadingMenuAction(item?: LeadingItem) {
    this.#leading = item;
    this.#update();
  }

  /** Pauses what this computer shows, also while its window is closed. */
  private offerPause = () => {
    const display = this.socket.myDisplay;
    if (!display) return this.setLeadingMenuAction();
    const frozen = display.data.frozen ?? false;
    this.setLeadingMenuAction({
      // A menu would show the line break at its end.
      label: this.intl.t('service_platform.pause_unpause_label_icu', { frozen }).trim(),
      onClick: () => {
        this.socket
          .freezeStream(!frozen, frozen ? 0 : PAUSE_AFTER, display.id)
          .catch((error: unknown) => this.logger.warn('the box did not change the picture', { error }));
      },
    });
  };

  #update() {
    const show = this.intl.t('service_platform.show_button');
    this.platform.tray?.set({ state: this.currentTrayState, show, leading: this.#leading?.label });
  }
}
