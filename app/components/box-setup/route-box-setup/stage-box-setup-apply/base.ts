import { registerDestructor } from '@ember/destroyable';
import type Owner from '@ember/owner';
import { tracked } from '@glimmer/tracking';
import DuruComponent from '../../../../lib/bases/duru-component.ts';
import { BoxSetupWizardSteps, type BoxSetupWizardStep } from '../../../../lib/enums/index.ts';
import { atMost, inTime } from '../../../../lib/util/inTime.ts';
import { sleep } from '../../../../lib/util/sleep.ts';
import type { BoxReport, ConfiguredBox } from '../../../../services/box-reports/report.ts';
import type { BoxSetupLocation, BoxSetupProfile } from '../../../../services/cloud/operations/box-setup.ts';
import { Device, isDuruNetwork, networkOf } from './device.ts';
import Installation from './installation.ts';

interface Signature {
  Args: {
    /**
     * The place that the user has chosen for the new boxes. If it is null, the page uses the place of earlier boxes
     * that the backend doesn't know yet, or sends the user back to choose a place.
     */
    location: BoxSetupLocation | null;
    /** The name of the new boxes' room, as users see it. */
    roomName?: string;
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

/**
 * The set-up of boxes that was started last. It goes on when the user leaves its page. The next set-up waits for it,
 * because a Wi-Fi adapter can be in the network of only one new box at a time.
 */
let lastRun = Promise.resolve();
/** While an earlier set-up of boxes still runs, a new one waits, but no longer than this. */
const LONGEST_RUN_MS = 600_000;
/** A search for boxes waits this long for the latest list of them. */
const PROFILES_TIMEOUT_MS = 3000;

/** Finds the new boxes nearby, configures them and reports them to the backend. */
export default class BoxSetup extends DuruComponent<Signature> {
  @tracked state: State = 'none';
  @tracked devices: Device[] = [];
  /** All boxes that the last set-up was started for. `current` is the box that is being configured. */
  @tracked attempted: Device[] = [];
  @tracked current?: Device;
  /** Is true if this page has sent boxes their settings, but the backend doesn't know of these boxes yet. */
  @tracked hasConfigured = false;
  @tracked ssidBeforeConfig: string | null = null;
  /**
   * The reports that this page sends to the backend: the report about its own new boxes, or reports that are left from
   * earlier set-ups.
   */
  @tracked private reports: BoxReport[] = [];

  @tracked interfaces: string[] = [];
  @tracked selectedInterface?: string;

  @tracked showTroubleshootingDialog = false;
  @tracked showNotesDialog = false;
  @tracked showMultiDisplayDialog = false;

  /** Is true while this page sends the reports that are left from earlier set-ups. */
  @tracked isResuming = false;

  #isRunning = false;
  /** A report that is left from an earlier set-up. Boxes that the user sets up now get the place in this report. */
  #resumed?: BoxReport;

  constructor(owner: Owner, args: Signature['Args']) {
    super(owner, args);
    const { onHideHeader } = args;
    this.busy.hold(this, 'form', () => this.state !== 'none');
    registerDestructor(this, () => {
      queueMicrotask(() => {
        onHideHeader(false);
        if (!this.#isRunning) this.letGo();
      });
    });
    if (this.showInterfaceSelection) void this.loadInterfaces();
    if (!args.location && this.leftReports.length > 0) void this.resume();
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
      // The school may have entered new boxes since the last search.
      await atMost(this.currentUser.reloadProfiles(), PROFILES_TIMEOUT_MS);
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
    const { location = null, profile, roomName = '' } = this.args;
    const place = location ?? this.#resumed?.audit.location;
    // Without a place, the client can't tell the backend where the boxes are. The user must choose one first.
    if (!place) {
      this.goToLocate();
      return;
    }
    const devices = this.selectedDevices;
    this.showMultiDisplayDialog = !isConfirmed && devices.length > 1 && profile.locate_mode !== 'none';
    if (this.showMultiDisplayDialog) return;

    this.hideHeader(true);
    const room = roomName || (this.#resumed?.room ?? '');
    const [report = this.boxReports.begin(profile, place, room)] = this.reports;
    this.reports = [report];
    this.attempted = devices;
    this.state = 'applying';
    this.#isRunning = true;
    const run = inTime(lastRun, LONGEST_RUN_MS)
      .catch(() => {})
      .then(() => this.setUp(devices, profile, report))
      .finally(() => {
        this.#isRunning = false;
        if (this.isDestroying) this.letGo();
      });
    lastRun = run;
    await run;
  };

  private async setUp(devices: Device[], profile: BoxSetupProfile, report: BoxReport) {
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
    for (const device of devices) await this.configureDevice(installation, device, report);
    if (this.haveAllFailed) this.hideHeader(false);
    await installation.leaveSetupNetwork();
    await this.finish(installation);
  }

  private async rememberNetwork(installation: Installation) {
    try {
      const network = await installation.currentNetwork();
      if (!isDuruNetwork(network)) this.ssidBeforeConfig = network;
    } catch {
      // Some systems don't tell which network the computer is in. The client then can't check later whether the
      // computer is back in this network, and asks the user to see to it.
    }
  }

  private async configureDevice(installation: Installation, device: Device, report: BoxReport) {
    this.current = device;
    try {
      await installation.configure(device, (box) => this.keep(report, box));
      device.selected = false;
      device.failed = false;
      device.isConfigured = true;
    } catch (error) {
      this.logger.error('error during configuration', { device: device.ssid, error });
      device.failed = true;
    }
    this.current = undefined;
  }

  private keep(report: BoxReport, box: ConfiguredBox) {
    this.hasConfigured = true;
    void this.boxReports.add(report, box, this.ssidBeforeConfig);
  }

  get haveAllFailed() {
    return this.attempted.every(({ failed }) => failed);
  }

  private async finish(installation: Installation) {
    // If boxes have failed, stop here: the page now asks the user what to do. If the user has left the page, go on: the
    // computer needs time to return to its own network before the client sends the report.
    if (this.failedDevices.length > 0 && !this.isDestroying) {
      this.state = 'none';
      return;
    }
    this.state = 'checkingNetwork';
    await sleep(WAY_BACK_MS);
    if (this.isDestroying) return;
    try {
      const isBack = !this.isOnPhone && (await installation.currentNetwork()) === this.ssidBeforeConfig;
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

  /** Is true if the backend has refused a report. Another try won't help. */
  get isRefused() {
    return this.reports.some(this.boxReports.isRefused);
  }

  get connectBackSsid() {
    return this.ssidBeforeConfig ? `"${this.ssidBeforeConfig}"` : 'your previous Wi-Fi network';
  }

  /** The reports that are left from earlier set-ups. A set-up that still runs sends its own report at its end. */
  private get leftReports() {
    return this.boxReports.waiting.filter((report) => !this.boxReports.isHeld(report));
  }

  private async resume() {
    // Wait for the end of the render that creates this page. The reports must not change during a render.
    await Promise.resolve();
    this.reports = this.leftReports;
    this.reports.forEach(this.boxReports.hold);
    this.#resumed = this.reports[0];
    this.ssidBeforeConfig = this.#resumed?.ssid ?? null;
    this.isResuming = true;
    try {
      await this.submitToBackend();
    } catch {
      this.state = 'needsSubmit';
    }
    this.isResuming = false;
  }

  submitToBackend = async () => {
    const { reports } = this;
    const results = await Promise.allSettled(reports.map((report) => this.boxReports.send(report)));
    // Show the header again, even after a failure, so that the user can leave the page.
    this.hideHeader(false);
    if (results.length === 0 || results.some(({ status }) => status === 'rejected')) {
      const { connectBackSsid } = this;
      this.notifications.showWarning(this.t('route_box_setup_stage_apply.connect_error_icu', { connectBackSsid }));
      throw new Error('the boxes are not reported');
    }
    this.state = 'done';
    this.beginAnew();
  };

  /**
   * Deletes the reports that this page couldn't send because the backend has refused them. The backend will never hear
   * of the boxes in these reports.
   */
  skipReport = async () => {
    await Promise.all(this.reports.filter(this.boxReports.isRefused).map(this.boxReports.skip));
    this.beginAnew();
    this.state = 'none';
  };

  private beginAnew() {
    this.letGo();
    this.hasConfigured = false;
  }

  /** Lets the service `boxReports` send this page's reports about new boxes to the backend. */
  private letGo() {
    const { reports } = this;
    this.reports = [];
    reports.forEach(this.boxReports.release);
  }

  /**
   * Ends the set-up of new boxes on Android: restarts the application, which then sends the stored reports about these
   * boxes. If no report is stored, only warns the user.
   */
  cacheAndRestart = async () => {
    try {
      if (this.reports.length === 0) throw new Error('there are no boxes to report');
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
