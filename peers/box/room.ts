import { randomUUID } from 'node:crypto';
import { merge } from '../subjects.ts';
import { Features, type FeatureOptions } from './features.ts';
import type { Frame } from './picture.ts';
import type { Receiver } from './receiver.ts';
import type { Subject } from './subject.ts';
import type { Device, Display, Fields, Screen } from './types.ts';

export interface RoomOptions extends FeatureOptions {
  name?: string;
  /** The room's screens. In real rooms each screen has a box of its own; this box speaks for all of them. */
  screens?: Screen[];
  /** Whether the only screen of a room can be split into quarters. */
  quadrants?: boolean;
  /** The names of the applets that the room offers. By default it has all applets, but `enable_applets` is off. */
  applets?: string[];
}

/** The state of the room, which clients get. Subjects add their own keys. */
export interface State {
  transferring: boolean;
}

const QUARTERS = [1, 2, 3, 4];
/** When its link has dropped, a device has this time to come back before its displays end. */
const GRACE_MS = 5000;

/** The room that the box serves: its devices, displays and state. */
export class Room {
  name: string;
  /** The address of the box. */
  url = '';
  screens: Screen[];
  features!: Features;
  state!: State;
  devices = new Map<string, Device>();
  displays: Display[] = [];
  /** The receivers of the running streams, by display. */
  receivers = new Map<string, Receiver>();
  /** Functions that are called when a display ends, by display. */
  endings = new Map<string, () => void>();
  /** The picture that each display shows: the latest, or the one at which it was paused. */
  pictures = new Map<string, Frame>();
  /** Settings for new streams. They override the wishes of the clients that stream. */
  streamOrder: Fields = {};
  /** When true, new streams can't reach the box, as if a firewall blocked UDP. */
  dropsCandidates = false;
  /** When true, the sound of new streams comes as the client offers it. Otherwise, the box leaves that to the client. */
  takesMusic = false;
  /** `DisplayPage` replaces this function and the next two. */
  onChange = () => {};
  onPicture = (_id: string) => {};
  /** Asks the open display pages for a picture of a display's film, as a data URL. */
  photograph = (_id: string): Promise<string | undefined> => Promise.resolve(undefined);

  readonly requests;
  #seenBy;

  constructor(
    private subjects: Subject[],
    private options: RoomOptions = {},
  ) {
    this.name = options.name ?? 'Chemistry Lab';
    this.screens = options.screens ?? [{ room_position: 1, screen_name: 'Display' }];
    this.requests = merge(subjects.map(({ requests }) => requests));
    this.#seenBy = merge(subjects.map(({ seenBy }) => seenBy as Record<string, SeenBy> | undefined));
    this.#begin(options);
  }

  /** Whether the room has only one screen, and its four quarters have positions of their own. */
  get isSplit() {
    const { enable_quadrants, quadrants } = this.state;
    const isFlexible = this.features.lists('set_quadrants', 2) && enable_quadrants !== false;
    return this.screens.length === 1 && (quadrants || isFlexible);
  }

  get visibleDisplays() {
    return this.displays.filter(({ data }) => !data.hidden);
  }

  get positions() {
    return this.isSplit ? QUARTERS : this.screens.map(({ room_position }) => room_position);
  }

  get fullState(): State & Fields {
    const computed = this.subjects.map((subject) => subject.computed?.(this));
    return Object.assign({ ...this.state, display_list: this.displays }, ...computed) as State & Fields;
  }

  /** Removes all devices and displays. */
  empty() {
    for (const display of this.displays) this.#end(display);
    this.displays = [];
    this.devices.clear();
    this.state.transferring = false;
    for (const { onEmpty } of this.subjects) onEmpty?.(this);
  }

  reset(options: FeatureOptions = {}) {
    this.#begin({ ...this.options, ...options });
    this.streamOrder = {};
    this.dropsCandidates = false;
    this.takesMusic = false;
    for (const { onReset } of this.subjects) onReset?.(this);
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
    for (const device of this.devices.values()) this.tell(device.id, 'state', this.#asSeenBy(device, changes));
    this.onChange();
  }

  set(changes: Partial<State>) {
    Object.assign(this.state, changes);
    this.push(changes);
  }

  /** Sends the list of displays to all clients, and then `stop_stream` to the devices whose streams have ended. */
  pushDisplays(endedStreamers: string[] = []) {
    this.push({ display_list: this.displays });
    for (const { onDisplays } of this.subjects) onDisplays?.(this);
    for (const id of endedStreamers) this.stopStream(id);
  }

  change(display: Display, data: Fields) {
    Object.assign(display.data, data);
    this.pushDisplays();
  }

  join(device: Device) {
    if (!this.devices.has(device.id)) this.tellAll('device_joined', { device: this.describe(device) });
    this.devices.set(device.id, device);
    for (const { onJoin } of this.subjects) onJoin?.(this, device);
    this.tell(device.id, 'state', this.#asSeenBy(device, this.fullState));
    this.onChange();
  }

  /** The device's link has dropped. It leaves the room unless it comes back soon. */
  miss(device: Device) {
    setTimeout(() => this.leave(device), GRACE_MS).unref();
  }

  /** Removes a device from the room. Ends the displays that show its content, and the previews that it has opened. */
  leave(device: Device) {
    const { id } = device;
    if (this.devices.get(id) !== device) return;
    this.devices.delete(id);
    const others = this.displays.filter(({ client, data }) => data.hidden && client.id === id);
    const own = this.displays.filter((display) => this.streamerOf(display) === id);
    for (const display of [...own, ...others]) this.remove(display);
    this.pushDisplays(others.map((display) => this.streamerOf(display)));
    for (const { onLeave } of this.subjects) onLeave?.(this, device);
    this.tellAll('device_left', { id });
  }

  describe({ controlRequestedAt, features, id, name, platform, presenter }: Device) {
    const control_requested_ago = controlRequestedAt && Date.now() - controlRequestedAt;
    return { control_requested_ago, features, id, name, platform, presenter, remote: false };
  }

  /** The id of the device whose content a display shows. */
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

  /**
   * Takes these screens from the displays. A display that has no other screen ends. Returns the ids of the devices
   * whose streams have ended.
   */
  clear(screens: number[], displays = this.displays) {
    const streamers: string[] = [];
    for (const display of displays) {
      const rest = display.screens.filter((position) => !screens.includes(position));
      if (rest.length === display.screens.length) continue;
      // On a split screen, the display goes on in only one of its remaining quarters.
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

  #begin(options: RoomOptions) {
    this.features = new Features(this.requests, options);
    const keys = merge(this.subjects.map(({ state }) => state?.(options) as Fields | undefined));
    this.state = { transferring: false, ...keys } as State;
  }

  #end({ id }: Display) {
    this.receivers.get(id)?.close();
    this.receivers.delete(id);
    this.pictures.delete(id);
    this.endings.get(id)?.();
    this.endings.delete(id);
  }

  #asSeenBy(device: Device, changes: object) {
    const values = Object.entries(changes).map(([key, value]) => {
      const see = Object.hasOwn(this.#seenBy, key) ? this.#seenBy[key] : undefined;
      return [key, see ? see(value, device, this) : value] as const;
    });
    return Object.fromEntries(values);
  }
}

type SeenBy = (value: unknown, device: Device, room: Room) => unknown;
