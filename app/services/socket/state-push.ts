import { isPlainRecord } from '../../lib/util/isPlainRecord.ts';
import type { Validated, Validator } from '../../lib/validation/index.ts';
import type RoomRequests from './room-requests.ts';
import { stateShape, type DisplayRecord, type InstantPoll, type StateKey, type StateValue } from './wire.ts';

type Room = RoomRequests;
type Shape = Record<string, Validator<unknown>>;
type Values<Of extends Shape> = { [Key in keyof Of]?: Validated<Of[Key]> | null };
type State = Values<typeof stateShape>;

/** What a push says of the given keys. One that is wrong is left out, so that the others still count. */
export function readPush<Of extends Shape>(room: Room, push: unknown, shape: Of) {
  const values: Record<string, unknown> = {};
  if (!isPlainRecord(push)) return values as Values<Of>;
  for (const [key, validator] of Object.entries(shape)) {
    if (!Object.hasOwn(push, key)) continue;
    const value = push[key];
    const result = value === null ? { success: true as const, value } : validator(value);
    if (result.success) values[key] = result.value;
    else room.logger.warn('skipped a value of the wrong shape', { error: result.error.prefix(key).display() });
  }
  return values as Values<Of>;
}

const name = <Field extends string, Suffix extends string>(field: Field, suffix: Suffix) =>
  `${field}${suffix}` as const;

/** A setting that the box returns to its default after a while. */
function applyTimed(
  room: Room,
  state: State,
  key: 'chain_echo' | 'room_mute' | 'signage_disable',
  field: 'chainEcho' | 'roomMute' | 'signageDisable',
) {
  room[field] = state[key] ?? false;
  room[name(field, 'Default')] = state[name(key, '_default')] ?? false;
  room[name(field, 'Timeout')] = state[name(key, '_timeout')] ?? null;
  room[name(field, 'ReceivedAt')] = performance.now();
}

function applyControlId(room: Room, controlId: string | null) {
  const hadControl = room.inControl;
  room.controlId = controlId;
  if (controlId === room.id) room.requestingControl = false;
  if (hadControl && !room.inControl) room.trigger('lost_control');
  room.trigger('control_id_changed', controlId);
}

function cleanUpVideoFiles(room: Room, displays: DisplayRecord[]) {
  const entries = Object.entries(room.videoFiles);
  const remaining = entries.filter(
    ([, file]) => file.type === 'local' || displays.some(({ id }) => id === file.displayId),
  );
  const numDeleted = entries.length - remaining.length;
  if (numDeleted === 0) return;
  room.videoFiles = Object.fromEntries(remaining);
  room.logger.info('video files cleaned up', { numDeleted, remaining: remaining.length });
}

function applyDisplayList(room: Room, displays: DisplayRecord[] | null) {
  const [first] = displays ?? [];
  if (first && room.displayBelongsToMe(first) && first.type === 'stream' && first.data.source !== 'camera') {
    if (!room.platform.hasPermissionsToShare) {
      room.showShareScreenPermissionsModal = true;
      return;
    }
  }
  if (!room.displayTransferring) cleanUpVideoFiles(room, displays ?? []);
  const before = room.myDisplay;
  const wasHidden = room.hidden;
  room.displayList = displays;
  room.displayListLastReceivedAt = performance.now();
  if (wasHidden && room.myDisplay && !room.hidden) room.trigger('my_display_unhidden');
  if (before && !room.myDisplay) room.trigger('my_display_stopped');
  room.trigger('display_list');
}

function applySharedLink(room: Room, link: StateValue<'link_v2'> | null) {
  const before = room.sharedLinkv2?.link;
  room.sharedLinkv2 = link;
  room.linkNotifyCount += 1;
  // The first one after connecting has been there before.
  if (link && link.link !== before && room.linkNotifyCount > 1) {
    room.trigger('content_shared', 'link', link.name, link.id);
  }
}

function applySharedMessage(room: Room, message: StateValue<'message'> | null) {
  const before = room.sharedMessage?.message;
  room.sharedMessage = message;
  if (message && message.message !== before && !room.isOriginalMessage) {
    room.trigger('content_shared', 'message', message.name, message.id);
  }
  room.isOriginalMessage = false;
}

/** Fetches a picture ahead of its use. */
function prefetch(
  room: Room,
  type: 'poll_emoji' | 'poll_screenshot',
  { secure_url, url }: { secure_url?: string | null; url?: string | null },
  id?: string,
) {
  const address = room.platform.isHttpsContext ? secure_url : url;
  if (!address) return;
  room.currentUser.getObjectUrl(type, id ?? address, address).catch((error: unknown) => {
    room.logger.warn('failed to fetch a picture of a poll', { error });
  });
}

function applyInstantPoll(room: Room, poll: InstantPoll | null) {
  const isMine = poll !== null && room.pollIsMine(poll);
  const isUpdate = isMine && room.instantPoll !== null;
  const hasStopped = room.instantPollIsMine && poll === null;
  if (isMine) room.instantPollReceivedAt = Date.now();
  const { started_at, template_id, user_id, user_type } = poll ?? {};
  room.instantPoll = poll && { started_at, template_id, user_id, user_type };
  room.ownInstantPoll = isMine ? poll : null;

  if (isUpdate) room.trigger('my_poll_updated');
  else if (isMine) {
    room.trigger('my_poll_started');
    for (const screenshot of poll.screenshots ?? []) prefetch(room, 'poll_screenshot', screenshot);
  }
  if (hasStopped) {
    room.trigger('my_poll_stopped');
    room.instantPollReceivedAt = null;
  }
}

function applyUsbAccess(room: Room, access: StateValue<'usb_access'> | null) {
  if (!access && room.usbAccess && room.usbAccess.sessionId === room.id) room.trigger('usb_access_lost');
  room.usbAccess = access && { sessionId: access.session_id };
}

type Apply = { [Key in StateKey]?: (room: Room, value: StateValue<Key> | null, state: State) => void };

/** In this order: who listens to an early key's event finds the later ones as they were. */
const APPLY: Apply = {
  access_mode: (room, mode, state) => {
    room.accessMode = mode ?? 'normal';
    room.accessModeDefault = state.access_mode_default ?? 'normal';
    room.accessModeTimeout = state.access_mode_timeout ?? null;
    room.accessModeReceivedAt = performance.now();
    room.trigger('room_access_mode_changed');
    room.trigger('room_student_lock_changed');
  },
  room_code: (room, code) => {
    room.roomCode = code;
    room.trigger('room_code', code);
  },
  control_id: applyControlId,
  transferring: (room, value) => {
    room.displayTransferring = value ?? false;
    room.trigger('transferring');
  },
  display_list: applyDisplayList,
  control_list: (room, list) => {
    room.controlList = list;
    room.trigger('control_list_changed', list);
  },
  link: (room, link) => void (room.sharedLinkv1 = link ? { id: null, link, name: null } : null),
  link_v2: applySharedLink,
  message: applySharedMessage,
  timer: (room, timer) => room.trigger('timer_update', timer),
  privacy_mode: (room, value) => void (room.privacyMode = value ?? false),
  chain_echo: (room, _, state) => applyTimed(room, state, 'chain_echo', 'chainEcho'),
  control_requests: (room, count) => void (room.controlRequests = count ?? 0),
  emergency: (room, emergency) => {
    room.emergency = emergency;
    room.trigger('emergency', emergency);
  },
  room_mute: (room, _, state) => applyTimed(room, state, 'room_mute', 'roomMute'),
  question: (room, question) => {
    room.question = question;
    room.questionReceivedAt = question && Date.now();
  },
  instant_poll: applyInstantPoll,
  continuous_poll: (room, poll) => void (room.continuousPoll = poll),
  poll_templates: (room, templates) => void (room.pollTemplates = templates),
  poll_emojis: (room, emojis) => {
    room.pollEmojis = emojis;
    for (const [id, emoji] of Object.entries(emojis ?? {})) prefetch(room, 'poll_emoji', emoji, id);
  },
  portrait_mode: (room, value) => void (room.portraitMode = value ?? false),
  student_lock: (room, value) => {
    room.studentLock = value ?? false;
    room.trigger('room_student_lock_changed');
  },
  presenter_lock: (room, value) => void (room.presenterLock = value ?? false),
  signage_lock: (room, value) => {
    room.signageLock = value ?? false;
    room.trigger('signage_lock_changed');
  },
  quadrants: (room, value) => void (room.quadrants = value ?? false),
  signage_disable: (room, _, state) => applyTimed(room, state, 'signage_disable', 'signageDisable'),
  enable_quadrants: (room, value) => void (room.enableQuadrantsBox = value),
  activeApplet: (room, applet) => {
    const before = room.activeApplet?.applet_config ?? null;
    room.activeApplet = applet;
    room.trigger('active_applet', before);
  },
  applets: (room, applets) => void (room.applets = applets),
  enable_applets: (room, value) => void (room.enableApplets = value),
  usb_access: applyUsbAccess,
  enable_usb_passthrough: (room, value) => void (room.enableUsbPassthrough = value),
  thumbnail_urls: (room, urls) => void (room.thumbnailUrls = urls),
};

/** A part of the room's state has changed. */
export function applyState(room: Room, push: unknown) {
  const state: State = readPush(room, push, stateShape);
  for (const [key, apply] of Object.entries(APPLY) as [
    StateKey,
    (room: Room, value: unknown, state: State) => void,
  ][]) {
    if (key in state) apply(room, state[key] ?? null, state);
  }
}
