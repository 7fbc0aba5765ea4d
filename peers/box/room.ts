import { randomUUID } from 'node:crypto';
import { PROFILES, type Profile } from './features.ts';
import type { Frame } from './picture.ts';
import type { Receiver } from './receiver.ts';
import { Settings } from './settings.ts';
import { RoomTimer } from './timer.ts';
import type { Device, Display, Fields, Screen } from './types.ts';

export interface RoomOptions {
  name?: string;
  /** Several displays stand for several boxes, of which this one speaks for all. */
  screens?: Screen[];
  /** Whether a single display can be split into quarters. */
  quadrants?: boolean;
  profile?: Profile;
}

const QUARTERS = [1, 2, 3, 4];
/** What a device shows outlives a short gap in its link. */
const GRACE = 5000;

const initialState = (enable_quadrants: boolean) => ({
  access_mode: 'normal',
  access_mode_default: 'normal',
  access_mode_timeout: null as number | null,
  activeApplet: null,
  applets: [],
  chain_echo: false,
  chain_echo_default: false,
  chain_echo_timeout: null as number | null,
  control_id: null as string | null,
  control_list: {} as Record<string, number[]>,
  emergency: null,
  enable_applets: false,
  enable_quadrants: enable_quadrants as boolean | null,
  instant_poll: null,
  link_v2: null as object | null,
  message: null as { id: string; message: string; name: string } | null,
  portrait_mode: false,
  presenter_lock: false,
  privacy_mode: false,
  quadrants: false,
  question: null,
  room_code: null as string | null,
  room_mute: false,
  room_mute_default: false,
  room_mute_timeout: null as number | null,
  signage_disable: false,
  signage_disable_default: false,
  signage_disable_timeout: null as number | null,
  signage_lock: false,
  student_lock: false,
  transferring: false,
  usb_access: null,
});

/** What the displays of one room show and know. Every change is pushed to all clients. */
export class Room {
  name: string;
  /** Where the box can be reached. */
  url = '';
  screens: Screen[];
  profile: Profile;
  state: ReturnType<typeof initialState>;
  devices = new Map<string, Device>();
  displays: Display[] = [];
  /** The box's ends of the running streams, by display. */
  receivers = new Map<string, Receiver>();
  /** What else ends with a display. */
  endings = new Map<string, () => void>();
  /** The picture that each display shows: the latest, or the one at which it was paused. */
  pictures = new Map<string, Frame>();
  /** What streams must be like, whatever their senders wish. */
  streamOrder: Fields = {};
  /** Streams run, but clients are not told so. */
  withholdsReady = false;
  settings = new Settings();
  timer = new RoomTimer((timer) => this.push({ timer }));
  /** For whoever looks at the displays. */
  onChange = () => {};
  onPicture = (_id: string) => {};

  #quadrants: boolean;

  constructor({ name = 'Chemistry Lab', profile = 'current', quadrants = true, screens }: RoomOptions = {}) {
    this.name = name;
    this.profile = profile;
    this.screens = screens ?? [{ room_position: 1, screen_name: 'Display' }];
    this.#quadrants = quadrants;
    this.state = initialState(quadrants);
  }

  /** A single display counts as four quarters, which newer boxes hand out one by one. */
  get isSplit() {
    const { enable_quadrants, quadrants } = this.state;
    const isFlexible = PROFILES[this.profile].set_quadrants?.includes('2') && enable_quadrants !== false;
    return this.screens.length === 1 && (quadrants || Boolean(isFlexible));
  }

  get visibleDisplays() {
    return this.displays.filter(({ data }) => !data.hidden);
  }

  get positions() {
    return this.isSplit ? QUARTERS : this.screens.map(({ room_position }) => room_position);
  }

  get fullState() {
    const { displays: display_list, settings, state, timer } = this;
    const control_requests = this.#controlRequests;
    return { ...state, ...settings.timeouts, control_requests, display_list, timer: timer.record };
  }

  get #controlRequests() {
    return [...this.devices.values()].filter(({ controlRequestedAt }) => controlRequestedAt).length;
  }

  /** As after a power cut: nobody is here, and nothing is shown. */
  empty() {
    for (const display of this.displays) this.#end(display);
    this.displays = [];
    this.devices.clear();
    Object.assign(this.state, { control_id: null, control_list: {}, transferring: false });
    this.timer.reset();
  }

  reset(profile = this.profile) {
    this.profile = profile;
    this.settings.reset();
    this.state = initialState(this.#quadrants);
    this.streamOrder = {};
    this.withholdsReady = false;
    this.empty();
    this.onChange();
  }

  tell(deviceId: string, name: string, data?: object) {
    const values = data ? [data] : [];
    this.devices.get(deviceId)?.socket.emit(name, ...values);
  }

  tellAll(name: string, data: object) {
    for (const id of this.devices.keys()) this.tell(id, name, data);
  }

  push(changes: object) {
    for (const { id } of this.devices.values()) this.tell(id, 'state', this.#asSeenBy(id, changes));
    this.onChange();
  }

  set(changes: Partial<Room['state']>) {
    Object.assign(this.state, changes);
    this.push(changes);
  }

  /** Clients count on the list before anything that follows from it. */
  pushDisplays(endedStreamers: string[] = []) {
    this.push({ display_list: this.displays });
    if (this.displays.length === 0) this.timer.end();
    for (const id of endedStreamers) this.stopStream(id);
  }

  change(display: Display, data: Fields) {
    Object.assign(display.data, data);
    this.pushDisplays();
  }

  join(device: Device) {
    if (!this.devices.has(device.id)) this.tellAll('device_joined', { device: this.describe(device) });
    this.devices.set(device.id, device);
    this.tell(device.id, 'state', this.#asSeenBy(device.id, this.fullState));
    this.onChange();
  }

  /** Its link has dropped. It may come back. */
  miss(device: Device) {
    setTimeout(() => this.leave(device), GRACE).unref();
  }

  /** Its screen and its clocks go with it, and the previews that only it was looking at. */
  leave(device: Device) {
    const { id } = device;
    if (this.devices.get(id) !== device) return;
    this.devices.delete(id);
    const others = this.displays.filter(({ client, data }) => data.hidden && client.id === id);
    const own = this.displays.filter((display) => this.streamerOf(display) === id);
    for (const display of [...own, ...others]) this.remove(display);
    this.pushDisplays(others.map((display) => this.streamerOf(display)));
    this.setControls(Object.fromEntries(Object.entries(this.state.control_list).filter(([other]) => other !== id)));
    this.tellAll('device_left', { id });
  }

  describe({ controlRequestedAt, features, id, name, platform, presenter }: Device) {
    const control_requested_ago = controlRequestedAt && Date.now() - controlRequestedAt;
    return { control_requested_ago, features, id, name, platform, presenter, remote: false };
  }

  setControls(control_list: Record<string, number[]>) {
    const [control_id = null] = Object.keys(control_list);
    Object.assign(this.state, { control_id, control_list });
    this.push({ control_id, control_list, control_requests: this.#controlRequests });
  }

  /** The device whose screen a display shows. */
  streamerOf({ client, data }: Display) {
    return (data.streamer as { id: string } | undefined)?.id ?? client.id;
  }

  add(type: Display['type'], device: Device, screens: number[], data: Fields): Display {
    const { id, name, presenter, userId, userType } = device;
    const client = { id, name, presenter, user_id: userId, user_type: userType };
    const display = { id: randomUUID().slice(0, 8), type, screens, client, data };
    this.displays = [...this.displays, display];
    return display;
  }

  remove(display: Display) {
    this.displays = this.displays.filter((other) => other !== display);
    this.#end(display);
  }

  /** Takes the screens from whatever they show, or from some of it; gives the devices whose stream has ended by it. */
  clear(screens: number[], displays = this.displays) {
    const streamers: string[] = [];
    for (const display of displays) {
      const rest = display.screens.filter((position) => !screens.includes(position));
      if (rest.length === display.screens.length) continue;
      // What filled a split display goes on in one of the quarters that are left.
      if (rest.length > 0) display.screens = this.isSplit ? rest.slice(0, 1) : rest;
      else {
        if (display.type === 'stream' && !display.data.hibernating) streamers.push(this.streamerOf(display));
        this.remove(display);
      }
    }
    return streamers;
  }

  stopStream(deviceId: string) {
    this.tell(deviceId, 'stop_stream');
  }

  #end({ id }: Display) {
    this.receivers.get(id)?.close();
    this.receivers.delete(id);
    this.pictures.delete(id);
    this.endings.get(id)?.();
    this.endings.delete(id);
  }

  /** Clients know one controller only. To each of several it is the one who reads. */
  #asSeenBy(deviceId: string, changes: object) {
    return 'control_id' in changes && this.state.control_list[deviceId]
      ? { ...changes, control_id: deviceId }
      : changes;
  }
}
