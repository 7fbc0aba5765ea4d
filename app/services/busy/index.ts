import type Owner from '@ember/owner';
import { registerDestructor } from '@ember/destroyable';
import { service } from '@ember/service';
import DuruService from '../../lib/bases/duru-service.ts';
import type AnnouncementsService from '../announcements/index.ts';
import type BoxReportsService from '../box-reports/index.ts';
import type BroadcastService from '../broadcast/index.ts';
import type CurrentUserService from '../current-user/index.ts';
import type EmergencyService from '../emergency/index.ts';
import type HeaderService from '../header/index.ts';
import type PlatformService from '../platform/index.ts';
import type PlayContentService from '../play-content/index.ts';
import type SocketService from '../socket/index.ts';
import type StreamService from '../stream/index.ts';
import { askBeforeLeaving } from './question.ts';

/** What ends, or is lost, when the page is replaced. */
export type Activity = 'alert' | 'announcement' | 'dialog' | 'drawing' | 'film' | 'form' | 'poll' | 'setup' | 'share';

interface Hold {
  activity: Activity;
  isOn: () => boolean;
}

/**
 * Knows what runs. Ask it before you replace or close the page:
 *
 *     if (this.busy.with('share', 'film', 'drawing')) …  // one of these runs
 *     if (this.busy.with()) …                            // anything does
 *
 * What services know already is asked of them. A component that has something unsaved says so for as long as it lives:
 *
 *     this.busy.hold(this, 'form');
 *     this.busy.hold(this, 'drawing', () => this.isDrawnOn);
 *
 * The answers are those of the moment. They are no tracked state, so a template doesn't follow them.
 */
export default class BusyService extends DuruService {
  @service declare announcements: AnnouncementsService;
  @service declare boxReports: BoxReportsService;
  @service declare broadcast: BroadcastService;
  @service declare currentUser: CurrentUserService;
  @service declare emergency: EmergencyService;
  @service declare header: HeaderService;
  @service declare platform: PlatformService;
  @service declare playContent: PlayContentService;
  @service declare socket: SocketService;
  @service declare stream: StreamService;

  #holds = new Set<Hold>();

  #known: Record<Activity, () => boolean> = {
    alert: () => {
      const { activeDeviceAlertId, isDelivering } = this.emergency;
      return activeDeviceAlertId !== null || isDelivering || this.socket.emergency !== null;
    },
    announcement: () => this.broadcast.isRunning,
    dialog: () => this.header.dialogOpenCount > 0,
    // The boards stay when their user leaves the whiteboard.
    drawing: () => this.currentUser.boardData.hasUnsaved,
    film: () => this.isCutOff || this.socket.videoDisplays.some((display) => this.socket.displayStartedByMe(display)),
    form: () => this.announcements.message !== '' || this.playContent.hasUnsaved,
    poll: () => this.isCutOff || this.socket.instantPoll !== null || this.socket.question !== null,
    // New boxes get their settings, also when their page has been left.
    setup: () => this.boxReports.areHeld,
    // The display comes before the capture, and goes after it.
    share: () => this.stream.streamer !== null || this.socket.myDisplays.length > 0,
  };

  constructor(owner: Owner) {
    super(owner);
    askBeforeLeaving(() => {
      // The desktop application's X only hides the client, and its boards stay. The platform service creates this one in
      // some shells, so it can't be asked earlier.
      return !this.isDestroying && !this.platform.isDesktopShell && this.with('drawing');
    });
  }

  /** Whether one of these runs; without names, whether anything does. */
  with(...activities: Activity[]) {
    const { running } = this;
    return activities.length === 0 ? running.length > 0 : activities.some((activity) => running.includes(activity));
  }

  /** For the log, and for whoever tells the user what would end. */
  get running() {
    const held = [...this.#holds].filter(({ isOn }) => isOn()).map(({ activity }) => activity);
    const names = Object.keys(this.#known) as Activity[];
    return names.filter((activity) => held.includes(activity) || this.#known[activity]());
  }

  /** Counts until the holder is destroyed, while `isOn` says so. */
  hold(holder: object, activity: Activity, isOn = () => true) {
    const hold = { activity, isOn };
    this.#holds.add(hold);
    registerDestructor(holder, () => this.#holds.delete(hold));
  }

  /** Until the link to the room is back, nobody knows what its displays show. */
  private get isCutOff() {
    return this.socket.wasConnected && !this.socket.isConnected;
  }
}
