import { randomUUID } from 'node:crypto';
import { Receiver, type Frame } from './receiver.ts';
import { RoomTimer } from './timer.ts';
import type { Device, Display, Screen } from './types.ts';

export interface RoomOptions {
  name?: string;
  screens?: Screen[];
}

/** How boxes ask for a stream when nobody has set anything else. */
const STREAM_ORDER = { frame_rate: '30', quality: 'standard', resolution: '1080' };
const QUARTERS = [1, 2, 3, 4];

const initialState = () => ({
  access_mode: 'normal',
  access_mode_default: 'normal',
  access_mode_timeout: null as number | null,
  activeApplet: null,
  applets: [],
  chain_echo: false,
  control_id: null as string | null,
  control_list: {} as Record<string, number[]>,
  control_requests: 0,
  emergency: null,
  enable_applets: false,
  enable_quadrants: null as boolean | null,
  instant_poll: null,
  link_v2: null as object | null,
  message: null as object | null,
  portrait_mode: false,
  presenter_lock: false,
  privacy_mode: false,
  quadrants: false,
  question: null,
  room_code: null as string | null,
  room_mute: false,
  signage_disable: false,
  signage_lock: false,
  student_lock: false,
  transferring: false,
  usb_access: null,
});

/** What one box, or several of one room, show and know. Every change is pushed to all clients. */
export class Room {
  name: string;
  screens: Screen[];
  state = initialState();
  devices = new Map<string, Device>();
  displays: Display[] = [];
  receivers = new Map<string, Receiver>();
  streamOrder: Record<string, unknown> = { ...STREAM_ORDER };
  timer = new RoomTimer((timer) => this.push({ timer }));
  /** For whoever looks at the displays. */
  onChange = () => {};
  onFrame = (_display: Display, _frame: Frame) => {};

  constructor({ name = 'Chemistry Lab', screens }: RoomOptions = {}) {
    this.name = name;
    this.screens = screens ?? [{ room_position: 1, screen_name: 'Display' }];
  }

  /** A single screen counts as four quarters, which newer boxes hand out one by one. */
  get positions() {
    const isSplit = this.screens.length === 1 && this.state.enable_quadrants !== false;
    return isSplit ? QUARTERS : this.screens.map(({ room_position }) => room_position);
  }

  get fullState() {
    return { ...this.state, display_list: this.displays, timer: this.timer.record };
  }

  reset() {
    for (const receiver of this.receivers.values()) receiver.close();
    this.receivers.clear();
    this.displays = [];
    this.state = initialState();
    this.streamOrder = { ...STREAM_ORDER };
    this.timer.reset();
    this.onChange();
  }

  push(changes: object) {
    for (const { socket } of this.devices.values()) socket.emit('state', changes);
    this.onChange();
  }

  set(changes: Partial<Room['state']>) {
    Object.assign(this.state, changes);
    this.push(changes);
  }

  pushDisplays() {
    this.push({ display_list: this.displays });
  }

  change(display: Display, data: Record<string, unknown>) {
    Object.assign(display.data, data);
    this.pushDisplays();
  }

  join(device: Device) {
    for (const { socket } of this.devices.values()) socket.emit('device_joined', { device: this.describe(device) });
    this.devices.set(device.id, device);
    device.socket.emit('state', this.fullState);
    this.onChange();
  }

  /** Its screen and its clocks go with it. */
  leave(device: Device) {
    if (this.devices.get(device.id) !== device) return;
    this.devices.delete(device.id);
    const { [device.id]: _, ...control_list } = this.state.control_list;
    this.state.control_list = control_list;
    const own = this.displays.filter((display) => this.streamerOf(display) === device.id);
    for (const display of own) this.#end(display);
    this.displays = this.displays.filter((display) => !own.includes(display));
    this.push({ control_list, display_list: this.displays });
    for (const { socket } of this.devices.values()) socket.emit('device_left', { id: device.id });
  }

  describe({ controlRequestedAt, features, id, name, platform, presenter }: Device) {
    const control_requested_ago = controlRequestedAt && performance.now() - controlRequestedAt;
    return { control_requested_ago, features, id, name, platform, presenter, remote: false };
  }

  /** The device whose screen a display shows. */
  streamerOf({ client, data }: Display) {
    return (data.streamer as { id: string } | undefined)?.id ?? client.id;
  }

  add(type: Display['type'], device: Device, screens: number[], data: Record<string, unknown>): Display {
    const { id, name, presenter, userId, userType } = device;
    const client = { id, name, presenter, user_id: userId, user_type: userType };
    const display = { id: randomUUID().slice(0, 8), type, screens, client, data };
    this.clear(screens);
    this.displays = [...this.displays, display];
    return display;
  }

  /** Takes the screens from whatever they show; gives the devices whose stream has ended by it. */
  clear(screens: number[]) {
    const streamers: string[] = [];
    this.displays = this.displays.flatMap((display) => {
      const rest = display.screens.filter((position) => !screens.includes(position));
      if (rest.length === display.screens.length) return [display];
      if (rest.length > 0) return [{ ...display, screens: rest }];
      if (display.type === 'stream') streamers.push(this.streamerOf(display));
      this.#end(display);
      return [];
    });
    return streamers;
  }

  stopStream(deviceId: string) {
    this.devices.get(deviceId)?.socket.emit('stop_stream');
  }

  receiverFor(display: Display, device: Device) {
    const existing = this.receivers.get(display.id);
    if (existing) return existing;
    const receiver = new Receiver({
      send: (message) => device.socket.emit('webrtc_receive_message', message),
      frame: (frame) => {
        if (!display.data.ready) this.change(display, { has_audio: true, has_stats: true, ready: true });
        this.onFrame(display, frame);
      },
    });
    this.receivers.set(display.id, receiver);
    return receiver;
  }

  #end({ id }: Display) {
    this.receivers.get(id)?.close();
    this.receivers.delete(id);
  }
}
