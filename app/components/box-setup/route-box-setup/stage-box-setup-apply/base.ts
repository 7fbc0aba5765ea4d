import { registerDestructor } from '@ember/destroyable';
import type Owner from '@ember/owner';
import { tracked } from '@glimmer/tracking';
import DuruComponent from '../../../../lib/bases/duru-component.ts';
import { inTime } from '../../../../lib/util/inTime.ts';
import { sleep } from '../../../../lib/util/sleep.ts';
import { isRequestFailure } from '../../../../services/cloud/index.ts';
import type {
  BoxSetupAudit,
  BoxSetupLocation,
  BoxSetupProfile,
} from '../../../../services/cloud/operations/box-setup.ts';
import { Device, isDuruNetwork, networkOf } from './device.ts';
import Installation, { type ConfiguredBox } from './installation.ts';

interface Signature {
  Args: {
    /** Null after a restart: then the stored record says where the boxes are. */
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

/** In ms. The computer needs it to find back into its own network. */
const WAY_BACK = 10_000;

/** A run goes on when its page is left. The next one waits for it, because both need the computer's only radio. */
let lastRun = Promise.resolve();
/** In ms. A run that takes longer hangs, and must not hold up the next one. */
const LONGEST_RUN = 600_000;

/** Finds the new boxes around, configures them and reports them to the backend. */
export default class BoxSetup extends DuruComponent<Signature> {
  @tracked state: State = 'none';
  @tracked devices: Device[] = [];
  /** The boxes that the last run has tried, with the one that it is working on. */
  @tracked attempted: Device[] = [];
  @tracked current?: Device;
  @tracked configured: ConfiguredBox[] = [];
  @tracked ssidBeforeConfig: string | null = null;
  /** What the user chose for the last run. The wizard can show another page by the time it ends. */
  @tracked private order?: Pick<Signature['Args'], 'location' | 'profile'>;

  @tracked interfaces: string[] = [];
  @tracked selectedInterface?: string;

  @tracked showTroubleshootingDialog = false;
  @tracked showNotesDialog = false;
  @tracked showMultiDisplayDialog = false;

  /** Boxes of an earlier start are being reported. */
  @tracked isResuming = false;
  /** The backend doesn't want the report, maybe because the profile is gone. Another try won't help. */
  @tracked isRefused = false;

  constructor(owner: Owner, args: Signature['Args']) {
    super(owner, args);
    const { onHideHeader } = args;
    this.busy.hold(this, 'form', () => this.state !== 'none');
    registerDestructor(this, () => {
      queueMicrotask(() => onHideHeader(false));
      void this.reportLeftBoxes();
    });
    if (this.showInterfaceSelection) void this.loadInterfaces();
    if (this.cachedBoxSetup) void this.resume();
  }

  // What there is to choose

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
      this.interfaces = (await this.platform.newBoxes?.adapters?.()) ?? [];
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

  /** The header belongs to the stage that is on the screen. */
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

  // Their configuration

  /** Goes on when this page is left: a box in the middle of its configuration would be of no use. */
  configure = async (isConfirmed: boolean) => {
    const { location, profile } = this.args;
    const devices = this.selectedDevices;
    this.showMultiDisplayDialog = !isConfirmed && devices.length > 1 && profile.locate_mode !== 'none';
    if (this.showMultiDisplayDialog) return;

    this.hideHeader(true);
    this.order = { location, profile };
    this.attempted = devices;
    this.state = 'applying';
    const run = inTime(lastRun, LONGEST_RUN)
      .catch(() => {})
      .then(() => this.setUp(devices, profile));
    lastRun = run;
    await run;
  };

  private async setUp(devices: Device[], profile: BoxSetupProfile) {
    const { currentUser, logger, platform, selectedInterface } = this;
    const firmware = currentUser.boxSetupFirmwarePaths;
    const installation = new Installation(profile, selectedInterface ?? null, platform, firmware, logger);
    await this.rememberNetwork(installation);
    try {
      await installation.fetchFirmware();
    } catch {
      this.state = 'applyError';
      this.hideHeader(false);
      return;
    }
    for (const device of devices) await this.configureDevice(installation, device);
    if (this.haveAllFailed) this.hideHeader(false);
    await installation.leaveSetupNetwork();
    await this.finish(installation);
  }

  private async rememberNetwork(installation: Installation) {
    try {
      const network = await installation.currentNetwork();
      if (!isDuruNetwork(network)) this.ssidBeforeConfig = network;
    } catch {
      // Some systems don't tell. The user is asked to go back to the previous network.
    }
  }

  private async configureDevice(installation: Installation, device: Device) {
    this.current = device;
    try {
      await installation.configure(device, (box) => (this.configured = [...this.configured, box]));
      device.selected = false;
      device.failed = false;
      device.isConfigured = true;
    } catch (error) {
      this.logger.error('error during configuration', { device: device.ssid, error });
      device.failed = true;
    }
    this.current = undefined;
  }

  get haveAllFailed() {
    return this.attempted.every(({ failed }) => failed);
  }

  private async finish(installation: Installation) {
    // When this page is gone, nobody can choose between Skip and Retry: what is configured gets reported.
    const isReported = this.isDestroying ? this.configured.length > 0 : this.failedDevices.length === 0;
    if (!isReported) {
      this.state = 'none';
      return;
    }
    this.state = 'checkingNetwork';
    await sleep(WAY_BACK);
    try {
      const isBack = !this.isOnPhone && (await installation.currentNetwork()) === this.ssidBeforeConfig;
      if (isBack) await this.submitToBackend();
      else this.state = 'needsSubmit';
    } catch {
      this.state = 'needsSubmit';
    }
    if (this.isDestroying && this.state === 'needsSubmit') await this.keepForLater();
  }

  skipFailed = () => {
    this.devices = this.devices.filter(({ failed }) => !failed);
    this.state = this.configured.length > 0 ? 'needsSubmit' : 'none';
  };

  // The report to the backend

  get cachedBoxSetup() {
    return this.storage.get('cached_box_setup');
  }

  get audit(): BoxSetupAudit | null {
    const { cachedBoxSetup, configured } = this;
    if (cachedBoxSetup) return cachedBoxSetup.audit;
    const location = this.order?.location;
    if (!location) return null;
    const noted = configured.filter(({ notes }) => notes);
    const withWifi = configured.filter(({ wifiMac }) => wifiMac);
    return {
      location,
      mac_addresses: [...new Set(configured.map(({ mac }) => mac))],
      notes: Object.fromEntries(noted.map(({ mac, notes }) => [mac, notes])),
      wifi_mac_addresses: Object.fromEntries(withWifi.map(({ mac, wifiMac = '' }) => [mac, wifiMac])),
    };
  }

  get connectBackSsid() {
    return this.ssidBeforeConfig ? `"${this.ssidBeforeConfig}"` : 'your previous Wi-Fi network';
  }

  private async resume() {
    this.ssidBeforeConfig = this.cachedBoxSetup?.ssid ?? null;
    this.isResuming = true;
    try {
      await this.submitToBackend();
    } catch {
      this.state = 'needsSubmit';
    }
    this.isResuming = false;
  }

  /** Boxes of an earlier start are reported under the profile that they were given. */
  private get auditedProfile() {
    return this.cachedBoxSetup?.profile ?? this.order?.profile;
  }

  submitToBackend = async () => {
    const { audit, auditedProfile: profile } = this;
    try {
      if (!audit || !profile) throw new Error('audit is null');
      await this.cloud.sendBoxSetupAudit(audit, profile.id);
    } catch (error) {
      this.logger.error('error while submitting to backend', { error });
      this.isRefused = isRequestFailure(error) && error.status !== undefined && error.status < 500;
      const { connectBackSsid } = this;
      this.notifications.showWarning(this.t('route_box_setup_stage_apply.connect_error_icu', { connectBackSsid }));
      // A backend that refuses for good must not hold anybody here.
      this.hideHeader(false);
      throw error;
    }
    this.state = 'done';
    this.hideHeader(false);
    if (this.cachedBoxSetup) await this.storage.setUnknownProperty('cached_box_setup', undefined);
  };

  /** Without it, nobody could set up other boxes here after a refusal. */
  skipReport = async () => {
    await this.storage.setUnknownProperty('cached_box_setup', undefined);
    this.configured = [];
    this.isRefused = false;
    this.state = 'none';
  };

  /** The next start of the client reports the boxes. */
  private async keepForLater() {
    const { audit, auditedProfile: profile, ssidBeforeConfig: ssid } = this;
    if (!audit || !profile) throw new Error('audit not found');
    await this.storage.setUnknownProperty('cached_box_setup', { audit, profile, ssid });
    if (!(await this.storage.isStored)) throw new Error('the device has not stored the boxes');
  }

  /** The page has gone after a run, and nobody can press Skip or Done any more. A run that goes on reports by itself. */
  private async reportLeftBoxes() {
    if (this.configured.length === 0 || ['applying', 'checkingNetwork', 'done'].includes(this.state)) return;
    try {
      await this.submitToBackend();
    } catch {
      await this.keepForLater().catch((error: unknown) => this.logger.error('the boxes are not reported', { error }));
    }
  }

  cacheAndRestart = async () => {
    try {
      await this.keepForLater();
      await this.platform.restartApp();
    } catch (error) {
      this.logger.error('error while restarting app', { error });
      this.notifications.showWarning(this.t('route_box_setup_stage_apply.restart_error'));
    }
  };

  /** On phones only a new start finds back into the old network. */
  private get isOnPhone() {
    return this.platform.platform === 'android';
  }

  doFinish = () => (this.isOnPhone ? this.cacheAndRestart() : this.submitToBackend());
}
