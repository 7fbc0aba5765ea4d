import { service } from '@ember/service';
import { tracked } from '@glimmer/tracking';
import DuruService from '../../lib/bases/duru-service.ts';
import { uuid } from '../../lib/util/uuid.ts';
import type CloudService from '../cloud/index.ts';
import type { BoxSetupLocation, BoxSetupProfile } from '../cloud/operations/box-setup.ts';
import { isRequestFailure } from '../cloud/request.ts';
import type CurrentUserService from '../current-user/index.ts';
import type NetworkService from '../network/index.ts';
import Retries from '../network/retries.ts';
import type PlatformService from '../platform/index.ts';
import type SessionService from '../session/index.ts';
import type StorageService from '../storage/index.ts';
import { maySetUp } from './permission.ts';
import type { BoxReport, ConfiguredBox } from './report.ts';

/** The id of the one that an earlier version has left. */
const EARLIER = 'earlier';

/** A client that signs in again, or waits a little, is heard. */
const NOT_NOW = [401, 408, 429];

/** The backend will never take it. */
const isRefusal = (error: unknown) =>
  isRequestFailure(error) && error.status !== undefined && error.status < 500 && !NOT_NOW.includes(error.status);

/**
 * New boxes that are set up, but that the backend doesn't know yet: one report for each room. It is stored with its
 * first box, and goes when the backend has accepted it, or when somebody skips it.
 */
export default class BoxReportsService extends DuruService {
  @service declare cloud: CloudService;
  @service declare currentUser: CurrentUserService;
  @service declare network: NetworkService;
  @service declare platform: PlatformService;
  @service declare session: SessionService;
  @service declare storage: StorageService;

  /** The ids of reports that the backend doesn't want, maybe because their profile is gone. */
  @tracked private refused: readonly string[] = [];

  /** The ids of reports that a page still adds boxes to, or asks its user about. */
  @tracked private held: readonly string[] = [];

  #sending = new Map<string, Promise<void>>();
  #retries?: Retries;

  willDestroy() {
    super.willDestroy();
    this.#retries?.destroy();
  }

  /** What this user may see, send and skip. */
  get waiting(): BoxReport[] {
    if (!maySetUp(this.currentUser)) return [];
    const { backend, organisationId } = this.school;
    // The one of an earlier version names no school.
    return this.all.filter(
      (report) => !report.organisationId || (report.organisationId === organisationId && report.backend === backend),
    );
  }

  isRefused = ({ id }: BoxReport) => this.refused.includes(id);
  isHeld = ({ id }: BoxReport) => this.held.includes(id);

  /** Boxes are being set up, or their user is asked about them. */
  get areHeld() {
    return this.held.length > 0;
  }

  /** A report without boxes. It is nobody else's until it is released. */
  begin(profile: BoxSetupProfile, location: BoxSetupLocation, room: string): BoxReport {
    const audit = { location, mac_addresses: [], notes: {}, wifi_mac_addresses: {} };
    const report = { id: uuid(), ...this.school, audit, profile, room, ssid: null };
    this.hold(report);
    return report;
  }

  /** Until its release, only the page that holds it sends or skips it. */
  hold = ({ id }: BoxReport) => (this.held = [...this.held, id]);

  /** The report with one more box. */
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

  /** Its page has gone, and nobody can press a button there any more. */
  release = ({ id }: BoxReport) => {
    this.held = this.held.filter((held) => held !== id);
    void this.sendWaiting();
  };

  /** Rejects when the backend has not accepted it. Whoever asks while it is on its way waits for the same answer. */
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
      // Whoever asked has signed out, or lost the right meanwhile. The report still waits.
      if (this.all.some(({ id }) => id === reportId)) throw new Error('this user may not send it');
      return;
    }
    try {
      await this.cloud.sendBoxSetupAudit(report.audit, report.profile.id);
    } catch (error) {
      this.logger.error('error while submitting to backend', { error });
      if (isRefusal(error)) this.refused = [...this.refused, reportId];
      throw error;
    }
    await this.forget(reportId);
  }

  /** Sends what no page holds. What fails is sent again later, but for what the backend has refused. */
  sendWaiting = async () => {
    const reports = this.waiting.filter((report) => !this.isHeld(report) && !this.isRefused(report));
    await Promise.allSettled(reports.map((report) => this.send(report)));
    if (this.isDestroying) return;
    const isLeft = ({ id }: BoxReport) => this.waiting.some((report) => report.id === id && !this.isRefused(report));
    this.#retries ??= new Retries(this.network);
    this.#retries.report(this.sendWaiting, !reports.some(isLeft));
  };

  /** The backend will never hear of these boxes. */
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
