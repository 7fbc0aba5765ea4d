import type Owner from '@ember/owner';
import { registerDestructor } from '@ember/destroyable';
import { service } from '@ember/service';
import DuruService from '../../lib/bases/duru-service.ts';
import type AnnouncementsService from '../announcements/index.ts';
import type BroadcastService from '../broadcast/index.ts';
import type CurrentUserService from '../current-user/index.ts';
import type EmergencyService from '../emergency/index.ts';
import type HeaderService from '../header/index.ts';
import type PlatformService from '../platform/index.ts';
import type PlayContentService from '../play-content/index.ts';
import type SocketService from '../socket/index.ts';
import type StreamService from '../stream/index.ts';
import type TimerService from '../timer/index.ts';

/** The activities that a reload of the page could disturb. */
export type Activity = 'alert' | 'announcement' | 'clock' | 'dialog' | 'drawing' | 'film' | 'form' | 'poll' | 'share';

interface Hold {
  activity: Activity;
  isOn: () => boolean;
}

/**
 * Knows which activities run. Ask this service before you replace or close the page:
 *
 *     if (this.busy.with('share', 'film', 'drawing')) …  // one of these runs
 *     if (this.busy.with()) …                            // anything runs
 *
 * This service asks the other services what they do. A component with unsaved content has to report it:
 *
 *     this.busy.hold(this, 'form');
 *     this.busy.hold(this, 'drawing', () => this.isDrawnOn);
 *
 * Don't use the answers in a template: it may not update when they change.
 */
export default class BusyService extends DuruService {
  @service declare announcements: AnnouncementsService;
  @service declare broadcast: BroadcastService;
  @service declare currentUser: CurrentUserService;
  @service declare emergency: EmergencyService;
  @service declare header: HeaderService;
  @service declare platform: PlatformService;
  @service declare playContent: PlayContentService;
  @service declare socket: SocketService;
  @service declare stream: StreamService;
  @service declare timer: TimerService;

  #holds = new Set<Hold>();

  #known: Record<Activity, () => boolean> = {
    alert: () => {
      const { activeDeviceAlertId, isDelivering } = this.emergency;
      return activeDeviceAlertId !== null || isDelivering || this.socket.emergency !== null;
    },
    announcement: () => this.broadcast.isRunning,
    // The box takes a clock off when its client leaves, and ends the countdown with the last display.
    clock: () => {
      const { myDisplay, myWidgetsActive } = this.socket;
      return myWidgetsActive || (myDisplay !== null && this.timer.shouldShowTimerModal(myDisplay));
    },
    dialog: () => this.header.dialogOpenCount > 0,
    // The user's own boards stay in memory when the user leaves the whiteboard, so they count on every screen.
    drawing: () => this.currentUser.boardData.isDrawnOn,
    film: () => this.isCutOff || this.socket.isOwnFilmOn,
    form: () => this.announcements.message !== '' || this.playContent.hasUnsaved,
    poll: () => this.isCutOff || this.socket.instantPoll !== null || this.socket.question !== null,
    // A share has two signs, which don't begin and end together: the capture on this device, and the picture on a
    // display.
    share: () => this.stream.streamer !== null || this.socket.myDisplays.length > 0,
  };

  constructor(owner: Owner) {
    super(owner);
    window.addEventListener('beforeunload', this.askBeforeLeaving);
    registerDestructor(this, () => window.removeEventListener('beforeunload', this.askBeforeLeaving));
  }

  /** Makes the browser ask the user before a page with clocks or drawings is closed or reloaded. */
  askBeforeLeaving = (event: Event) => {
    // The desktop application needs no question: closing its window only hides it, and the drawings stay.
    if (!this.platform.isDesktopShell && this.with('clock', 'drawing')) event.preventDefault();
  };

  /** Tells whether one of these activities runs, or without names, whether any activity runs. */
  with(...activities: Activity[]) {
    const { running } = this;
    return activities.length === 0 ? running.length > 0 : activities.some((activity) => running.includes(activity));
  }

  get running() {
    const held = [...this.#holds].filter(({ isOn }) => isOn()).map(({ activity }) => activity);
    const names = Object.keys(this.#known) as Activity[];
    return names.filter((activity) => held.includes(activity) || this.#known[activity]());
  }

  /**
   * Reports an activity of a component, the `holder`. The activity counts as running while `isOn` returns true, until
   * the component is destroyed.
   */
  hold(holder: object, activity: Activity, isOn = () => true) {
    const hold = { activity, isOn };
    this.#holds.add(hold);
    registerDestructor(holder, () => this.#holds.delete(hold));
  }

  /**
   * True while the link to the room is lost. The client doesn't know then what the displays show, so films and polls
   * count as running.
   */
  private get isCutOff() {
    return this.socket.wasConnected && !this.socket.isConnected;
  }
}
