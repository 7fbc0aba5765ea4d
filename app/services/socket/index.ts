import { service } from '@ember/service';
import type Room from '../../models/room.ts';
import type AppletService from '../applet/index.ts';
import type CloudService from '../cloud/index.ts';
import type IntlService from '../intl/index.ts';
import type MediaDevicesService from '../media-devices/index.ts';
import type NotificationsService from '../notifications/index.ts';
import type StreamService from '../stream/index.ts';
import type TimerService from '../timer/index.ts';
import type { BoxSocket } from './framing.ts';
import { linkWithSubjects } from './members.ts';
import { listenForMessages } from './messages.ts';
import { allSubjects, emptyState } from './state.ts';
import type { SubjectEvents } from './subjects/index.ts';

export type { BoxSocket, Reply } from './framing.ts';
export type { RoomCodeAnswer } from './link.ts';
export type { DeviceRecord } from './subjects/devices.ts';
export type { DisplayRecord, PlayedItem } from './subjects/displays.ts';
export type {
  AnswerLabel,
  InstantPoll,
  Picture,
  Question,
  QuestionResponse,
  Responder,
  Template,
} from './subjects/polls.ts';
export type { Source, SpoofedRoom, StartStream } from './subjects/streams.ts';
export type { TimerUpdate } from './subjects/timer.ts';

/** Teachers who come back to a room within this time find the answers of their class again. */
const SAME_LESSON_MS = 5 * 60_000;

type Verdict<Value> = { succeed: Value } | { fail: Error } | 'retry';

/**
 * The room that the user is in. `link.ts` connects the client to its box, and each file in `subjects/` adds the state
 * and the requests of one subject. After a request, the box itself sends the changed state.
 */
export default class SocketService extends linkWithSubjects() {
  @service declare applet: AppletService;
  @service declare cloud: CloudService;
  @service declare intl: IntlService;
  @service declare mediaDevices: MediaDevicesService;
  @service declare notifications: NotificationsService;
  @service declare stream: StreamService;
  @service declare timer: TimerService;

  /** The last room that the user has entered, also when they have left it. */
  #lastRoomId: string | null = null;
  /** When the user has left that room, as `Date.now()` gives it, because this also counts while a computer sleeps. */
  #leftAt = 0;

  /** Prepares the link for a room. `connect` opens it. */
  enter(room: Room) {
    if (room.id !== this.#lastRoomId) this.forgetRoom();
    // Later, another class may sit there, which must not see them.
    if (Date.now() - this.#leftAt > SAME_LESSON_MS) this.lastPoll = null;
    this.#lastRoomId = room.id;
    this.room = room;
    this.roomNeedsReload = true;
  }

  forgetRoom() {
    this.#lastRoomId = null;
    for (const { roomForgotten } of allSubjects) roomForgotten?.(this);
  }

  disconnect() {
    super.disconnect();
    this.#leftAt = Date.now();
    // The user may leave the room while the connection is lost. `roomLeft` must run then, too.
    if (!this.isDestroying) for (const { roomLeft } of allSubjects) roomLeft?.(this);
  }

  clearState() {
    super.clearState();
    emptyState(this);
    for (const { linkLost } of allSubjects) linkLost?.(this);
  }

  /** Runs `check` now and after each `event`, as long as it returns "retry". Goes on when the connection is lost. */
  waitForEventCondition<Value>(event: keyof SubjectEvents, check: () => Verdict<Value>): Promise<Value> {
    return new Promise((resolve, reject) => {
      const evaluate = () => {
        const verdict = check();
        if (verdict === 'retry') return;
        this.off(event, evaluate);
        if ('fail' in verdict) reject(verdict.fail);
        else resolve(verdict.succeed);
      };
      this.on(event, evaluate);
      evaluate();
    });
  }

  waitForDisplayCondition<Value>(check: () => Verdict<Value>) {
    return this.waitForEventCondition('display_list', check);
  }

  protected setUpSocket(socket: BoxSocket) {
    super.setUpSocket(socket);
    listenForMessages(this, socket, (handle) => this.framing.inbox.push(handle));
  }
}
