import { registerDestructor } from '@ember/destroyable';
import type Owner from '@ember/owner';
import { tracked } from '@glimmer/tracking';
import DuruComponent from '../../../../lib/bases/duru-component.ts';
import { BoxSetupWizardSteps, type BoxSetupWizardStep } from '../../../../lib/enums/index.ts';
import { sleep } from '../../../../lib/util/sleep.ts';
import { isRefusedForGood, isUnauthorized } from '../../../../services/cloud/failure.ts';
import type { BoxSetupLocation, BoxSetupProfile } from '../../../../services/cloud/operations/box-setup.ts';
import type { CachedBoxSetup } from '../../../../services/storage/settings.ts';
import { Device, isDuruNetwork, networkOf } from './device.ts';
import Installation from './installation.ts';

interface Signature {
  Args: {
    /** The place that the user has chosen for the new boxes. */
    location: BoxSetupLocation | null;
    onHideHeader: (hidden: boolean) => unknown;
    profile: BoxSetupProfile;
  };
}

type State =
  | 'none'
  | 'scanning'
  | 'scanError'
  | 'selecting'
  | 'applying'
  | 'applyError'
  | 'checkingNetwork'
  | 'needsSubmit'
  | 'done';

/** After the set-up, the computer needs this long to leave the network of the new box and to return to its own. */
const WAY_BACK_MS = 10_000;

/** Finds the new boxes nearby, configures them and reports them to the backend. */
export default class BoxSetup extends DuruComponent<Signature> {
  @tracked state: State = 'none';
  @tracked devices: Device[] = [];
  /** All boxes that the last set-up was started for. */
  @tracked attempted: Device[] = [];
  @tracked interfaces: string[] = [];
  @tracked selectedInterface?: string;

  @tracked showTroubleshootingDialog = false;
  @tracked showNotesDialog = false;
  @tracked showMultiDisplayDialog = false;

  /**
   * What the backend gets to know about the boxes that this page has set up. After the restart of a phone, this is the
   * stored report from before.
   */
  private report?: CachedBoxSetup = this.storage.read('cached_box_setup');

  /** Is true while this page sends the report from before the restart. */
  @tracked isResuming = this.report !== undefined;

  constructor(owner: Owner, args: Signature['Args']) {
    super(owner, args);
    const { onHideHeader } = args;
    this.busy.hold(this, 'form', () => this.state !== 'none');
    registerDestructor(this, () => queueMicrotask(() => onHideHeader(false)));
    if (this.showInterfaceSelection) void this.loadInterfaces();
    if (this.report) void this.resume();
  }

  // Selection and dialogs

  get selectedDevices() {
    return this.devices.filter(({ selected }) => selected);
  }

  get failedDevices() {
    return this.devices.filter(({ failed }) => failed);
  }

  get isNothingSelected() {
    return this.selectedDevices.length === 0;
  }

  get isAnythingSelected() {
    return !this.isNothingSelected;
  }

  get atDeviceLimit() {
    return this.selectedDevices.length === this.currentUser.combinedRoomBoxLimit;
  }

  get isEthernet() {
    return this.args.profile.network_settings?.iface !== 'wlan';
  }

  get showInterfaceSelection() {
    return this.platform.platform === 'windows' && this.args.profile.enable_manual_iface_selection;
  }

  private async loadInterfaces() {
    try {
      this.interfaces = (await this.platform.host.newBoxes?.adapters?.()) ?? [];
    } catch (error) {
      this.logger.warn('the network interfaces are unknown', { error });
    }
  }

  handleSelectInterface = (name?: string) => (this.selectedInterface = name);

  selectAll = () => {
    const select = !this.atDeviceLimit && this.devices.some(({ selected }) => !selected);
    for (const device of this.devices) {
      if (select && this.atDeviceLimit) return;
      device.selected = select;
    }
  };

  toggleTroubleshootingDialog = () => (this.showTroubleshootingDialog = !this.showTroubleshootingDialog);

  toggleNotesDialog = () => {
    this.showNotesDialog = !this.showNotesDialog;
    if (this.showNotesDialog) for (const device of this.selectedDevices) device.newNotes = device.notes;
  };

  saveNotes = () => {
    for (const device of this.selectedDevices) device.notes = device.newNotes.trim();
    this.showNotesDialog = false;
  };

  hideMultiDisplayDialog = () => (this.showMultiDisplayDialog = false);

  private goTo = (stage: BoxSetupWizardStep) => this.router.transitionTo('box-setup', stage);
  goToProfile = () => this.goTo(BoxSetupWizardSteps.PROFILE);
  goToLocate = () => this.goTo(BoxSetupWizardSteps.BOX_SETUP_LOCATE);

  /**
   * Hides or shows the wizard's buttons at the top. Does nothing after this page has closed, because another page may
   * be open.
   */
  private hideHeader(hidden: boolean) {
    if (!this.isDestroying) this.args.onHideHeader(hidden);
  }

  // The search for boxes

  scan = async () => {
    this.showTroubleshootingDialog = false;
    this.state = 'scanning';
    this.devices = [];
    this.hideHeader(true);
    try {
      const expected = new Set(this.args.profile.available_mac_addresses.map(networkOf));
      const networks = new Set(await this.platform.scanWifiNetworks(this.selectedInterface ?? null));
      this.devices = [...networks].filter((name) => expected.has(name)).map((name) => new Device(name));
      this.state = 'selecting';
    } catch {
      this.state = 'scanError';
    }
    this.hideHeader(false);
  };

  // The setup of the selected boxes

  /** Configures the selected boxes. This goes on when the user leaves the page. */
  configure = async (isConfirmed: boolean) => {
    const { location, profile } = this.args;
    // Without a place, the client can't tell the backend where the boxes are. The user must choose one first.
    if (!location) {
      this.goToLocate();
      return;
    }
    const devices = this.selectedDevices;
    this.showMultiDisplayDialog = !isConfirmed && devices.length > 1 && profile.locate_mode !== 'none';
    if (this.showMultiDisplayDialog) return;

    this.hideHeader(true);
    this.attempted = devices;
    this.state = 'applying';
    const audit = { location, mac_addresses: [], notes: {}, wifi_mac_addresses: {} };
    const report = (this.report ??= { audit, profile, ssid: null });
    const { currentUser, logger, platform, selectedInterface } = this;
    const firmware = currentUser.boxSetupFirmwarePaths;
    const installation = new Installation(profile, selectedInterface ?? null, platform, firmware, logger);
    await this.rememberNetwork(installation, report);
    try {
      await installation.fetchFirmware();
    } catch {
      this.state = 'applyError';
      this.hideHeader(false);
      return;
    }
    for (const device of devices) await this.configureDevice(installation, device, report);
    if (this.haveAllFailed) this.hideHeader(false);
    await installation.leaveSetupNetwork();
    await this.finish(installation, report);
  };

  private async rememberNetwork(installation: Installation, report: CachedBoxSetup) {
    try {
      const network = await installation.currentNetwork();
      if (!isDuruNetwork(network)) report.ssid = network;
    } catch {
      // Some systems don't tell which network the computer is in. The client then can't check later whether the
      // computer is back in this network, and asks the user to see to it.
    }
  }

  private async configureDevice(installation: Installation, device: Device, { audit }: CachedBoxSetup) {
    try {
      const { mac, wifiMac } = await installation.configure(device);
      audit.mac_addresses.push(mac);
      if (device.notes) audit.notes[mac] = device.notes;
      if (wifiMac) audit.wifi_mac_addresses[mac] = wifiMac;
      device.selected = false;
      device.failed = false;
    } catch (error) {
      this.logger.error('error during configuration', { device: device.ssid, error });
      device.failed = true;
    }
  }

  get haveAllFailed() {
    return this.attempted.every(({ failed }) => failed);
  }

  /** Whether this page has set up boxes that the backend doesn't know yet. */
  get hasConfigured() {
    return this.report !== undefined && this.report.audit.mac_addresses.length > 0;
  }

  private async finish(installation: Installation, report: CachedBoxSetup) {
    if (this.failedDevices.length > 0) {
      this.state = 'none';
      return;
    }
    this.state = 'checkingNetwork';
    await sleep(WAY_BACK_MS);
    try {
      const isBack = !this.isOnPhone && (await installation.currentNetwork()) === report.ssid;
      if (isBack) await this.submitToBackend();
      else this.state = 'needsSubmit';
    } catch {
      this.state = 'needsSubmit';
    }
  }

  skipFailed = () => {
    this.devices = this.devices.filter(({ failed }) => !failed);
    this.state = this.hasConfigured ? 'needsSubmit' : 'none';
  };

  // Reporting the new boxes to the backend

  get connectBackSsid() {
    return this.report?.ssid ? `"${this.report.ssid}"` : 'your previous Wi-Fi network';
  }

  private async resume() {
    try {
      await this.submitToBackend();
    } catch {
      this.state = 'needsSubmit';
    }
    this.isResuming = false;
  }

  submitToBackend = async () => {
    const { audit, profile } = this.report!;
    try {
      await this.cloud.sendBoxSetupAudit(audit, profile.id);
    } catch (error) {
      this.logger.error('error while submitting to backend', { error });
      // Each start of the client leads to a stored report, so one that the backend never accepts must not stay.
      if (await this.isRefused(error)) await this.storage.write('cached_box_setup', undefined);
      const { connectBackSsid } = this;
      this.notifications.showWarning(this.t('route_box_setup_stage_apply.connect_error_icu', { connectBackSsid }));
      throw error;
    } finally {
      // Show the header again, even after a failure, so that the user can leave the page.
      this.hideHeader(false);
    }
    this.state = 'done';
    await this.storage.write('cached_box_setup', undefined);
  };

  /** Whether the backend will refuse the report each time, for example because its profile was deleted. */
  private async isRefused(error: unknown) {
    return !isUnauthorized(error) && (isRefusedForGood(error) || (await this.cloud.isMissing(error)));
  }

  /** Ends the set-up on Android: stores the report and restarts the application, which then sends it. */
  cacheAndRestart = async () => {
    try {
      await this.storage.write('cached_box_setup', this.report);
      if (!(await this.storage.isStored)) throw new Error('the device has not stored the boxes');
      await this.platform.restartApp();
    } catch (error) {
      this.logger.error('error while restarting app', { error });
      this.notifications.showWarning(this.t('route_box_setup_stage_apply.restart_error'));
    }
  };

  /** Is true on Android. There, the page restarts the application when the user ends the set-up. */
  private get isOnPhone() {
    return this.platform.platform === 'android';
  }

  doFinish = () => (this.isOnPhone ? this.cacheAndRestart() : this.submitToBackend());
}
