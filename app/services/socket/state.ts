import type RouterService from '@ember/routing/router-service';
import { service } from '@ember/service';
import { tracked } from '@glimmer/tracking';
import { createTypedEvented } from '../../lib/bases/typed-events.ts';
import type Room from '../../models/room.ts';
import type CloudService from '../cloud/index.ts';
import type CryptoService from '../crypto/index.ts';
import type CurrentUserService from '../current-user/index.ts';
import type IntlService from '../intl/index.ts';
import type MediaDevicesService from '../media-devices/index.ts';
import type NotificationsService from '../notifications/index.ts';
import type PlatformService from '../platform/index.ts';
import type SessionService from '../session/index.ts';
import type StorageService from '../storage/index.ts';
import type StreamService from '../stream/index.ts';
import type TimerService from '../timer/index.ts';
import type {
  AccessMode,
  ActiveApplet,
  BoxFeature,
  DeviceRecord,
  DisplayRecord,
  InstantPoll,
  PollEmojis,
  Push,
  Question,
  SharedLink,
  SharedMessage,
  SpoofedRoom,
  StartStream,
  TimerUpdate,
} from './wire.ts';

/** Answers the box's question for the room code: with whether it should trust this device from now on. */
export interface RoomCodeAnswer {
  resolve: (issueToken?: boolean) => void;
}

export interface SocketEvents {
  active_applet: [ActiveApplet['applet_config'] | null];
  applet_message_to_client: [Push<'applet_message_to_client'>];
  content_shared: ['link' | 'message', string | null | undefined, string | null | undefined];
  control_id_changed: [string | null];
  control_list_changed: [Record<string, number[]> | null];
  device_cancelled_control: [string];
  device_joined: [DeviceRecord];
  device_left: [string];
  device_requested_control: [string];
  display_list: [];
  emergency: [Record<string, unknown> | null];
  input: [Push<'input'>];
  kicked: [Push<'kicked'>];
  livestream_freeze: [boolean];
  livestream_permitted: [boolean];
  lost_control: [];
  my_display_stopped: [];
  my_display_unhidden: [];
  my_poll_started: [];
  my_poll_stopped: [];
  my_poll_updated: [];
  need_room_code: [RoomCodeAnswer, boolean];
  room_access_mode_changed: [];
  room_code: [string | null];
  room_student_lock_changed: [];
  signage_lock_changed: [];
  start_consumer: [];
  start_stream: [StartStream];
  status_changed: [];
  stop_consumer: [];
  stop_stream: [];
  stream_stats: [Push<'stream_stats'>];
  timer_update: [TimerUpdate | null];
  transferring: [];
  usb_access_lost: [];
  webrtc_message: [Push<'webrtc_receive_message'>];
}

/** Items of a playing queue that this client serves to the box, by the item's id. */
export type ServedFile = { displayId: string } & ({ type: 'local'; file: unknown } | { type: 'image'; url: string });

/** What holds while no box has said otherwise. */
const emptyRoom = (): Partial<BoxState> => ({
  accessMode: 'normal',
  accessModeDefault: 'normal',
  accessModeTimeout: null,
  activeApplet: null,
  airplayEventPort: null,
  airplayPort: null,
  airplayTimingPort: null,
  applets: null,
  audioPort: null,
  chainEcho: false,
  chainEchoDefault: false,
  chainEchoTimeout: null,
  classroomStreamViewerCount: 0,
  continuousPoll: null,
  controlId: null,
  controlList: null,
  controlPort: null,
  controlRequests: 0,
  displayList: null,
  displayTransferring: false,
  emergency: null,
  enableApplets: null,
  enableQuadrantsBox: null,
  enableUsbPassthrough: null,
  features: null,
  frameRate: null,
  id: null,
  instantPoll: null,
  instantPollReceivedAt: null,
  isOriginalMessage: true,
  linkNotifyCount: 0,
  livestreamConfig: null,
  livestreamPermitted: false,
  outputResolution: null,
  overriddenStream: null,
  ownInstantPoll: null,
  pollEmojis: null,
  pollTemplates: null,
  portraitMode: false,
  presenterLock: false,
  privacyMode: false,
  quadrants: false,
  quality: null,
  question: null,
  questionReceivedAt: null,
  requestingControl: false,
  resolution: null,
  roomMute: false,
  roomMuteDefault: false,
  roomMuteTimeout: null,
  sharedLinkv1: null,
  sharedLinkv2: null,
  sharedMessage: null,
  showShareInstructions: false,
  signageDisable: false,
  signageDisableDefault: false,
  signageDisableTimeout: null,
  signageLock: false,
  signedChallenge: undefined,
  spoofedRoom: null,
  studentLock: false,
  thumbnailUrls: null,
  videoPort: null,
  videoProxyPort: null,
});

/** The room's state as its boxes last pushed it. Only pushes change it, so no screen shows what it merely asked for. */
export default class BoxState extends createTypedEvented<SocketEvents>() {
  @service declare cloud: CloudService;
  @service declare crypto: CryptoService;
  @service declare currentUser: CurrentUserService;
  @service declare intl: IntlService;
  @service declare mediaDevices: MediaDevicesService;
  @service declare notifications: NotificationsService;
  @service declare platform: PlatformService;
  @service declare router: RouterService;
  @service declare session: SessionService;
  @service declare storage: StorageService;
  @service declare stream: StreamService;
  @service declare timer: TimerService;

  // The link

  @tracked room: Room | null = null;
  @tracked status: 'disconnected' | 'connecting' | 'connected' | 'disconnecting' = 'disconnected';
  /** This client, as everybody in the room knows it. */
  @tracked id: string | null = null;
  @tracked features: BoxFeature[] | null = null;
  @tracked roomCode: string | null = null;
  @tracked signedChallenge?: string;
  @tracked roomNeedsReload = false;
  /** Counts the links, also those that came back on the same socket. */
  linkCount = 0;

  // The displays and who controls them

  @tracked displayList: DisplayRecord[] | null = null;
  displayListLastReceivedAt = performance.now();
  @tracked displayTransferring = false;
  @tracked controlId: string | null = null;
  /** The screens that each device controls. */
  @tracked controlList: Record<string, number[]> | null = null;
  @tracked controlRequests = 0;
  @tracked requestingControl = false;
  @tracked portraitMode = false;
  @tracked quadrants = false;
  @tracked enableQuadrantsBox: boolean | null = null;
  @tracked privacyMode = false;
  @tracked studentLock = false;
  @tracked presenterLock = false;
  @tracked signageLock = false;
  @tracked thumbnailUrls: Record<string, unknown> | null = null;

  // Settings that fall back to a default when their time, in seconds, is up

  @tracked accessMode: AccessMode = 'normal';
  @tracked accessModeDefault: AccessMode = 'normal';
  @tracked accessModeTimeout: number | null = null;
  @tracked accessModeReceivedAt = performance.now();
  @tracked chainEcho = false;
  @tracked chainEchoDefault = false;
  @tracked chainEchoTimeout: number | null = null;
  @tracked chainEchoReceivedAt = performance.now();
  @tracked roomMute = false;
  @tracked roomMuteDefault = false;
  @tracked roomMuteTimeout: number | null = null;
  @tracked roomMuteReceivedAt = performance.now();
  @tracked signageDisable = false;
  @tracked signageDisableDefault = false;
  @tracked signageDisableTimeout: number | null = null;
  @tracked signageDisableReceivedAt = performance.now();

  // What the class shares

  @tracked sharedLinkv1: SharedLink | null = null;
  @tracked sharedLinkv2: SharedLink | null = null;
  linkNotifyCount = 0;
  @tracked sharedMessage: SharedMessage | null = null;
  isOriginalMessage = true;
  @tracked emergency: Record<string, unknown> | null = null;
  @tracked question: Question | null = null;
  @tracked questionReceivedAt: number | null = null;
  @tracked instantPoll: Pick<InstantPoll, 'started_at' | 'template_id' | 'user_id' | 'user_type'> | null = null;
  @tracked ownInstantPoll: InstantPoll | null = null;
  @tracked instantPollReceivedAt: number | null = null;
  @tracked continuousPoll: Record<string, unknown> | null = null;
  @tracked pollTemplates: Record<string, unknown> | null = null;
  @tracked pollEmojis: PollEmojis | null = null;
  @tracked activeApplet: ActiveApplet | null = null;
  @tracked applets: Record<string, unknown>[] | null = null;
  @tracked enableApplets: boolean | null = null;
  @tracked usbAccess: { sessionId: string } | null = null;
  @tracked enableUsbPassthrough: boolean | null = null;
  @tracked classroomStreamViewerCount = 0;
  @tracked livestreamConfig: { allow_all: boolean } | null = null;
  @tracked livestreamPermitted = false;

  // How the box wants this client's stream

  @tracked spoofedRoom: SpoofedRoom | null = null;
  @tracked overriddenStream: string | null = null;
  @tracked resolution: string | null = null;
  @tracked outputResolution: { height: number; width: number } | null = null;
  @tracked frameRate: string | null = null;
  @tracked quality: string | null = null;
  @tracked webrtcCodec: string | null = null;
  @tracked videoPort: number | null = null;
  @tracked audioPort: number | null = null;
  @tracked controlPort: number | null = null;
  @tracked airplayPort: number | null = null;
  @tracked airplayEventPort: number | null = null;
  @tracked airplayTimingPort: number | null = null;
  @tracked videoProxyPort: number | null = null;

  // What this client does in the room

  @tracked showShareScreenPermissionsModal = false;
  @tracked showAccessibilityPermissionsModal = false;
  @tracked showShareInstructions = false;
  @tracked videoFiles: Record<string, ServedFile> = {};
  /** Link previews that are still being fetched for a queue that is about to play. */
  pendingUrlUpdatePromises: Promise<unknown>[] = [];

  protected emptyRoom() {
    Object.assign(this, emptyRoom());
  }
}
