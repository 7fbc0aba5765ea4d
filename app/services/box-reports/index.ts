import { service } from '@ember/service';
import { tracked } from '@glimmer/tracking';
import DuruService from '../../lib/bases/duru-service.ts';
import { uuid } from '../../lib/util/uuid.ts';
import type CloudService from '../cloud/index.ts';
import type { BoxSetupLocation, BoxSetupProfile } from '../cloud/operations/box-setup.ts';
import { isRefusedForGood, isUnauthorized } from '../cloud/failure.ts';
import type CurrentUserService from '../current-user/index.ts';
import type NetworkService from '../network/index.ts';
import Retries from '../network/retries.ts';
import type PlatformService from '../platform/index.ts';
import type SessionService from '../session/index.ts';
import type StorageService from '../storage/index.ts';
import { maySetUp } from './permission.ts';
import type { BoxReport, ConfiguredBox } from './report.ts';

/** An earlier version of the client may have stored a report without an id. That report gets this id. */
const EARLIER = 'earlier';

/**
 * Tells the backend which new boxes were set up. A report is stored on this device until the backend has accepted it or
 * a user has skipped it.
 */
export default class BoxReportsService extends DuruService {
  @service declare cloud: CloudService;
  @service declare currentUser: CurrentUserService;
  @service declare network: NetworkService;
  @service declare platform: PlatformService;
  @service declare session: SessionService;
  @service declare storage: StorageService;

  /** The ids of the reports that the backend has refused. */
  @tracked private refused: readonly string[] = [];

  /** The ids of the reports that `sendWaiting` must not send yet. */
  @tracked private held: readonly string[] = [];

  #sending = new Map<string, Promise<void>>();
  #retries?: Retries;

  willDestroy() {
    super.willDestroy();
    this.#retries?.destroy();
  }

  /** The reports about new boxes that this user may see, send to the backend and skip. */
  get waiting(): BoxReport[] {
    if (!maySetUp(this.currentUser)) return [];
    const { backend, organisationId } = this.school;
    // Earlier versions of the client have stored a report without its school. Treat such a report as one of the present
    // school.
    return this.all.filter(
      (report) => !report.organisationId || (report.organisationId === organisationId && report.backend === backend),
    );
  }

  isRefused = ({ id }: BoxReport) => this.refused.includes(id);
  isHeld = ({ id }: BoxReport) => this.held.includes(id);

  get areHeld() {
    return this.held.length > 0;
  }

  /**
   * Creates a report to the backend about the boxes that the calling page will set up. This service doesn't send it
   * before the page has called `release`.
   */
  begin(profile: BoxSetupProfile, location: BoxSetupLocation, room: string): BoxReport {
    const audit = { location, mac_addresses: [], notes: {}, wifi_mac_addresses: {} };
    const report = { id: uuid(), ...this.school, audit, profile, room, ssid: null };
    this.hold(report);
    return report;
  }

  /** Keeps `sendWaiting` from sending a report until `release` is called for it. */
  hold = ({ id }: BoxReport) => (this.held = [...this.held, id]);

  /** Notes a newly configured box in the report for the backend, and stores the report on this device. */
  async add(report: BoxReport, { mac, notes, wifiMac }: ConfiguredBox, ssid: string | null) {
    const { audit } = this.all.find(({ id }) => id === report.id) ?? report;
    const grown = {
      ...report,
      audit: {
        ...audit,
        mac_addresses: [...new Set([...audit.mac_addresses, mac])],
        notes: { ...audit.notes, ...(notes && { [mac]: notes }) },
        wifi_mac_addresses: { ...audit.wifi_mac_addresses, ...(wifiMac && { [mac]: wifiMac }) },
      },
      ssid,
    };
    await this.store([...this.all.filter(({ id }) => id !== report.id), grown]);
  }

  /** Call this when a page no longer works on a report. From then on, this service may send the report by itself. */
  release = ({ id }: BoxReport) => {
    this.held = this.held.filter((held) => held !== id);
    void this.sendWaiting();
  };

  /**
   * Sends a report to the backend, and rejects when this fails. While a report is on its way, further calls with the
   * same report get the same result.
   */
  send(report: BoxReport): Promise<void> {
    const running = this.#sending.get(report.id);
    if (running) return running;
    const sending = this.submit(report.id).finally(() => this.#sending.delete(report.id));
    this.#sending.set(report.id, sending);
    return sending;
  }

  private async submit(reportId: string) {
    const report = this.waiting.find(({ id }) => id === reportId);
    if (!report) {
      if (this.all.some(({ id }) => id === reportId)) throw new Error('this user may not send the report');
      return;
    }
    try {
      await this.cloud.sendBoxSetupAudit(report.audit, report.profile.id);
    } catch (error) {
      this.logger.error('error while submitting to backend', { error });
      // The backend may accept the report when the user has logged in again.
      const isRefused = isRefusedForGood(error) && !isUnauthorized(error);
      // The profile of the boxes may have been deleted.
      if (isRefused || (await this.cloud.isMissing(error))) this.refused = [...this.refused, reportId];
      throw error;
    }
    await this.forget(reportId);
  }

  /**
   * Sends the reports that this user may send, except those that a page holds or that the backend has refused. Repeats
   * this later until no such report is left.
   */
  sendWaiting = async () => {
    const reports = this.waiting.filter((report) => !this.isHeld(report) && !this.isRefused(report));
    await Promise.allSettled(reports.map((report) => this.send(report)));
    if (this.isDestroying) return;
    const isLeft = ({ id }: BoxReport) => this.waiting.some((report) => report.id === id && !this.isRefused(report));
    this.#retries ??= new Retries(this.network);
    this.#retries.report(this.sendWaiting, !reports.some(isLeft));
  };

  /** Deletes a report that the backend has refused. Called when the user gives the report up. */
  skip = ({ id }: BoxReport) => this.forget(id);

  private get school() {
    return { backend: this.platform.backend, organisationId: this.session.read('organisation')?.id };
  }

  private get all(): BoxReport[] {
    const earlier = this.storage.read('cached_box_setup');
    return [...(earlier?.audit ? [{ id: EARLIER, ...earlier }] : []), ...this.storage.read('box_setup_reports')];
  }

  private async forget(reportId: string) {
    this.refused = this.refused.filter((id) => id !== reportId);
    if (reportId === EARLIER) await this.storage.write('cached_box_setup', undefined);
    else await this.store(this.all.filter(({ id }) => id !== reportId));
  }

  private store(reports: BoxReport[]) {
    return this.storage.write(
      'box_setup_reports',
      reports.filter(({ id }) => id !== EARLIER),
    );
  }
}
