/*
 * Describes the messages of a box as validators and derives the TypeScript types from those same
 * validators, so that the runtime check and the static type change together. Small validators
 * build up into three tables, `stateShape`, `startStreamShape` and `pushes`, whose keys are the
 * names of fields or messages; a receiver picks the validator by key and gets the matching type
 * through `StateValue`, `StartStream` or `Push`. Raw socket arguments pass through `acknowledged`
 * first, which hands on a single record that is still unchecked. The module keeps no state between
 * messages.
 */
import { TimerPhase, TimerPosition } from '../../lib/enums/index.ts';
import {
  and2P,
  arrayP,
  booleanP,
  defaultP,
  numberP,
  objectP,
  orP,
  recordP,
  stringP,
  strLiteralP,
  unknownP,
  type Validated,
  type Validator,
} from '../../lib/validation/index.ts';

/** What a room's boxes say. Newer boxes say more: fields that nobody here knows pass untouched. */

const fieldsP = <Shape extends Record<string, Validator<unknown>>>(shape: Shape) => and2P(objectP(shape), unknownP);

/** Boxes leave a value out or send null where there is none. */
const maybeP =
  <Value>(validator: Validator<Value>): Validator<Value | null | undefined> =>
  (input) =>
    input === undefined || input === null ? { success: true, value: input } : validator(input);

/**
 * Accepts the values of the enum object, not its keys: for `{ Up: 'u', Down: 'd' }` it lets 'u'
 * and 'd' through and refuses 'Up'. A member added to the enum is accepted here without another
 * change.
 */
const oneOfP = <Value extends string>(values: Record<string, Value>): Validator<Value> =>
  orP<Validator<Value>[]>(...Object.values(values).map((value) => strLiteralP(value)));

const numberOrTextP = orP(stringP, numberP);
/**
 * Checks the container only. The values stay `unknown`, so a reader has to narrow them before use.
 */
const anyRecordP = recordP(unknownP);
const anyListP = arrayP(unknownP);

export const accessModeP = orP(strLiteralP('normal'), strLiteralP('code'), strLiteralP('open'));
export type AccessMode = Validated<typeof accessModeP>;

/**
 * An entry that leaves out `versions` gets an empty list, so readers can loop over it without a
 * check. What the list holds is unchecked.
 */
export const boxFeaturesP = arrayP(
  objectP({ endpoint: stringP, versions: defaultP<unknown[], unknown[]>([], anyListP) }),
);
export type BoxFeature = Validated<typeof boxFeaturesP>[number];

const personP = fieldsP({ id: maybeP(stringP), name: maybeP(stringP) });

/**
 * `client` and `data` must be present, but either may be an empty object, because their fields are
 * all wrapped in `maybeP`.
 */
const displayP = fieldsP({
  id: stringP,
  type: stringP,
  screens: arrayP(numberP),
  client: fieldsP({
    id: maybeP(stringP),
    name: maybeP(stringP),
    presenter: maybeP(booleanP),
    user_id: maybeP(stringP),
    user_type: maybeP(stringP),
  }),
  data: fieldsP({
    frozen: maybeP(booleanP),
    has_audio: maybeP(booleanP),
    has_stats: maybeP(booleanP),
    hibernating: maybeP(booleanP),
    hidden: maybeP(booleanP),
    initialised: maybeP(booleanP),
    mute: maybeP(booleanP),
    port_check_results: maybeP(recordP(objectP({ value: maybeP(booleanP) }))),
    preview_secure_url: maybeP(stringP),
    preview_url: maybeP(stringP),
    privacy_mode: maybeP(booleanP),
    ready: maybeP(booleanP),
    smoothable: maybeP(booleanP),
    smoothness: maybeP(numberP),
    source: maybeP(stringP),
    stream: maybeP(stringP),
    streamer: maybeP(personP),
    volume: maybeP(numberP),
    widget_config: maybeP(fieldsP({ type: maybeP(stringP), title: maybeP(stringP) })),
  }),
});

/** What one or more of the room's screens show. */
export type DisplayRecord = Omit<Validated<typeof displayP>, 'data'> & {
  /**
   * Lets code build a record with `data: {}` instead of naming each field. The `Omit` above is
   * needed for this: intersected with the original `data`, the `Partial` would loosen nothing.
   */
  data: Partial<Validated<typeof displayP>['data']>;
};

/**
 * The form of `link_v2`; the `link` key of a state push carries bare text instead.
 */
const sharedLinkP = fieldsP({ id: maybeP(stringP), link: maybeP(stringP), name: maybeP(stringP) });
export type SharedLink = Validated<typeof sharedLinkP>;

const sharedMessageP = fieldsP({ id: maybeP(stringP), message: maybeP(stringP), name: maybeP(stringP) });
export type SharedMessage = Validated<typeof sharedMessageP>;

/**
 * A phase outside `TimerPhase` fails the check, whereas a missing or null position passes.
 */
const timerP = fieldsP({
  duration: numberP,
  ownerSessionId: maybeP(stringP),
  phase: oneOfP(TimerPhase),
  position: maybeP(oneOfP(TimerPosition)),
  remainingTime: numberP,
  visible: maybeP(booleanP),
});
export type TimerUpdate = Validated<typeof timerP>;

/**
 * An `emoji_id` keeps the type it came with, so 7 and '7' both pass but aren't equal under `===`.
 * Convert before comparing.
 */
const answerP = fieldsP({ emoji_id: maybeP(numberOrTextP), label: maybeP(stringP) });
/**
 * Serves both the `question` key of a state push and the list inside an instant poll. Only `type`
 * is certain to be there.
 */
const questionP = fieldsP({ type: stringP, answers: maybeP(arrayP(answerP)) });
export type Question = Validated<typeof questionP>;

const pictureP = fieldsP({ secure_url: maybeP(stringP), url: maybeP(stringP) });

const instantPollP = fieldsP({
  questions: maybeP(arrayP(questionP)),
  screenshots: maybeP(arrayP(pictureP)),
  started_at: unknownP,
  template_id: unknownP,
  user_id: maybeP(stringP),
  user_type: maybeP(stringP),
});
export type InstantPoll = Validated<typeof instantPollP>;

const pollEmojisP = recordP(fieldsP({ name: maybeP(stringP), secure_url: maybeP(stringP), url: maybeP(stringP) }));
export type PollEmojis = Validated<typeof pollEmojisP>;

const activeAppletP = fieldsP({
  applet_config: maybeP(fieldsP({ enable_screenshot: maybeP(booleanP) })),
  hidden: maybeP(booleanP),
});
export type ActiveApplet = Validated<typeof activeAppletP>;

/** The keys of a state push; any of them may be there. */
export const stateShape = {
  access_mode: accessModeP,
  access_mode_default: accessModeP,
  access_mode_timeout: numberP,
  activeApplet: activeAppletP,
  applets: arrayP(anyRecordP),
  chain_echo: booleanP,
  chain_echo_default: booleanP,
  chain_echo_timeout: numberP,
  continuous_poll: anyRecordP,
  control_id: stringP,
  control_list: recordP(arrayP(numberP)),
  control_requests: numberP,
  display_list: arrayP(displayP),
  emergency: anyRecordP,
  enable_applets: booleanP,
  enable_quadrants: booleanP,
  enable_usb_passthrough: booleanP,
  instant_poll: instantPollP,
  link: stringP,
  link_v2: sharedLinkP,
  message: sharedMessageP,
  poll_emojis: pollEmojisP,
  poll_templates: anyRecordP,
  portrait_mode: booleanP,
  presenter_lock: booleanP,
  privacy_mode: booleanP,
  quadrants: booleanP,
  question: questionP,
  room_code: stringP,
  room_mute: booleanP,
  room_mute_default: booleanP,
  room_mute_timeout: numberP,
  signage_disable: booleanP,
  signage_disable_default: booleanP,
  signage_disable_timeout: numberP,
  signage_lock: booleanP,
  student_lock: booleanP,
  thumbnail_urls: anyRecordP,
  timer: timerP,
  transferring: booleanP,
  usb_access: fieldsP({ session_id: stringP }),
} satisfies Record<string, Validator<unknown>>;

type StateShape = typeof stateShape;
export type StateKey = keyof StateShape;
/**
 * `StateValue<'access_mode'>`, for example, is 'normal', 'code' or 'open'. The entries of
 * `stateShape` aren't wrapped in `maybeP`, so these types leave out null; a receiver has to deal
 * with an absent or null key before it runs the validator.
 */
export type StateValue<Key extends StateKey> = Validated<StateShape[Key]>;

/** Older boxes send some settings as numbers. */
const settingP: Validator<string> = (input) => {
  const result = numberOrTextP(input);
  // The number 30 becomes '30', and '30' stays as it is. A failed result goes back unchanged, so
  // an object is refused rather than turned into text.
  return result.success ? { success: true, value: String(result.value) } : result;
};

const spoofedRoomP = fieldsP({
  boxId: maybeP(stringP),
  ipAddress: stringP,
  macAddress: maybeP(stringP),
  name: maybeP(stringP),
  pairPublicKey: maybeP(stringP),
  wildcardHostname: maybeP(stringP),
});
/** A room that stands in for the one that the client is in. */
export type SpoofedRoom = Validated<typeof spoofedRoomP>;

/** The box's order to start streaming, and how it wants the stream. */
export const startStreamShape = {
  airplay_event_port: numberP,
  airplay_port: numberP,
  airplay_timing_port: numberP,
  audio_port: numberP,
  control_port: numberP,
  display_id: stringP,
  frame_rate: settingP,
  is_restart: booleanP,
  output_resolution: fieldsP({ height: numberP, width: numberP }),
  overridden_stream: stringP,
  port_check_ports_tcp: arrayP(numberP),
  port_check_ports_udp: arrayP(numberP),
  quality: stringP,
  resolution: settingP,
  spoofed_room: spoofedRoomP,
  video_port: numberP,
  video_proxy_port: numberP,
  webrtc_codec: stringP,
} satisfies Record<string, Validator<unknown>>;

export type StartStream = {
  /**
   * The validators in the table accept neither null nor undefined, so this type adds both.
   * `frame_rate` and `resolution` are strings here even if the box sent numbers.
   */
  [Key in keyof typeof startStreamShape]?: Validated<(typeof startStreamShape)[Key]> | null;
};

/**
 * Even `id` may be missing or null, so code that files devices by id must check it first.
 */
export const deviceP = fieldsP({
  control_requested_ago: maybeP(numberP),
  features: maybeP(arrayP(stringP)),
  id: maybeP(stringP),
  name: maybeP(stringP),
  platform: maybeP(stringP),
  presenter: maybeP(booleanP),
  remote: maybeP(booleanP),
});
/** Another client in the room. */
export type DeviceRecord = Validated<typeof deviceP>;

/** The messages that come unasked, besides `state` and `start_stream`, and what each must hold. */
export const pushes = {
  applet_message_to_client: objectP({
    message: fieldsP({ message_id: stringP, payload: unknownP, source: stringP, type: stringP }),
  }),
  device_cancelled_control: fieldsP({ id: stringP }),
  device_joined: fieldsP({ device: deviceP }),
  device_left: fieldsP({ id: stringP }),
  device_requested_control: fieldsP({ id: stringP }),
  input: anyRecordP,
  kicked: maybeP(fieldsP({ room_id: maybeP(orP(stringP, numberP)) })),
  livestream_config: objectP({ allow_all: booleanP }),
  livestream_freeze: objectP({ freeze: booleanP }),
  livestream_permitted: objectP({ permitted: booleanP }),
  notice: fieldsP({ topic: stringP }),
  stream_stats: fieldsP({ display_id: stringP, stats: anyRecordP }),
  viewer_count: objectP({ viewer_count: numberP }),
  webrtc_receive_message: fieldsP({
    ice: maybeP(fieldsP({ candidate: maybeP(stringP), sdpMLineIndex: maybeP(numberP) })),
    sdp: maybeP(stringP),
  }),
} satisfies Record<string, Validator<unknown>>;

/**
 * `Push<'kicked'>` can be null or undefined, since that message may come without a record.
 */
export type Push<Name extends keyof typeof pushes> = Validated<(typeof pushes)[Name]>;

/** A direct link to a box and one through the backend's relay look alike from here on. */
export interface BoxSocket {
  connected: boolean;
  /**
   * Handlers get the raw arguments, the last of which may be a callback. Wrap them in
   * `acknowledged` to receive only the record.
   */
  on(name: string, handler: (...values: unknown[]) => void): unknown;
  /**
   * Takes no handler, so a caller can't single out one of several handlers for the same name.
   */
  off(name: string): unknown;
  emit(name: string, record: object): unknown;
  close(): unknown;
  disconnect(): unknown;
}

const isCallback = (value: unknown): value is () => void => typeof value === 'function';

/** Boxes may want to know that a message has arrived, also one that says nothing else. */
export const acknowledged =
  (handle: (record: unknown) => void) =>
  (...values: unknown[]) => {
    // For the arguments `({ id: 'a' }, callback)`, the callback is called and `handle` gets `{ id:
    // 'a' }`. With no arguments at all this is undefined, and `handle` still runs.
    const acknowledge = values.at(-1);
    if (isCallback(acknowledge)) {
      // Without this, a message that consists of the callback alone would pass the function to
      // `handle` as its record. Now the list is empty and `handle` gets undefined.
      values.pop();
      // Comes before `handle`, so the box gets its answer even if the handler throws. It confirms
      // arrival only, not that the record was valid.
      acknowledge();
    }
    // Values after the first are dropped, and the result of `handle` is ignored, so an async
    // handler must catch its own errors.
    handle(values[0]);
  };

/**
 * Both named fields are `unknown`, so test their type before relying on them.
 */
export type Reply = Record<string, unknown> & { success?: unknown; reason?: unknown };
