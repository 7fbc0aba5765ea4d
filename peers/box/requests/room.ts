import type { Room } from '../room.ts';
import { Refusal, type Call, type Device, type Handlers } from '../types.ts';

function updateRequests(room: Room) {
  const control_requests = [...room.devices.values()].filter(({ controlRequestedAt }) => controlRequestedAt).length;
  room.set({ control_requests });
}

/** Older clients know a single controller only. */
function setControls(room: Room, control_list: Record<string, number[]>) {
  const [control_id = null] = Object.keys(control_list);
  room.set({ control_id, control_list });
}

function withoutScreens(list: Record<string, number[]>, screens?: number[]) {
  const entries = Object.entries(list).map(([id, own]): [string, number[]] => [
    id,
    screens ? own.filter((position) => !screens.includes(position)) : [],
  ]);
  return Object.fromEntries(entries.filter(([, own]) => own.length > 0));
}

function tell(room: Room, name: string, device: Device) {
  for (const { socket } of room.devices.values()) socket.emit(name, { id: device.id });
}

/** Settings hold for some minutes; `version` 2 brings the default back. */
const setting =
  (key: 'access_mode' | 'room_mute' | 'chain_echo' | 'signage_disable' | 'quadrants') =>
  (room: Room, { data }: Call) => {
    const timeout = typeof data.timeout === 'number' ? data.timeout * 60 : null;
    room.set({ [key]: data[key], [`${key}_timeout`]: timeout });
  };

export const roomRequests: Handlers<Room> = {
  set_config: (_room, { data, device }) => void (device.config = data),
  get_list: (room, { device }) => ({
    list: [...room.devices.values()].filter((other) => other !== device).map((other) => room.describe(other)),
  }),

  control_request: (room, { device }) => {
    device.controlRequestedAt = performance.now();
    tell(room, 'device_requested_control', device);
    updateRequests(room);
  },
  control_cancel: (room, { data, device }) => {
    const target = data.id === undefined ? device : room.devices.get(String(data.id));
    if (!target) throw new Refusal('parameters');
    target.controlRequestedAt = undefined;
    const { [target.id]: _, ...rest } = room.state.control_list;
    tell(room, 'device_cancelled_control', target);
    updateRequests(room);
    setControls(room, rest);
  },
  control_grant: (room, { data }) => {
    const target = room.devices.get(String(data.id));
    if (!target) throw new Refusal('parameters');
    target.controlRequestedAt = undefined;
    const screens = (data.screens as number[] | undefined) ?? room.positions;
    updateRequests(room);
    setControls(room, { ...withoutScreens(room.state.control_list, screens), [target.id]: screens });
  },
  control_revoke: (room, { data }) => {
    setControls(room, withoutScreens(room.state.control_list, data.screens as number[] | undefined));
  },
  kick: (room, { afterReply, data }) => {
    const chosen = [...room.devices.values()].filter(({ id, presenter }) => (data.id ? id === data.id : !presenter));
    afterReply(() => chosen.forEach(({ socket }) => socket.emit('kicked', {})));
  },

  set_access_mode: setting('access_mode'),
  set_room_mute: setting('room_mute'),
  set_chain_echo: setting('chain_echo'),
  set_signage_disable: setting('signage_disable'),
  set_quadrants: setting('quadrants'),

  timer_show: (room) => room.timer.set({ visible: true }),
  timer_hide: (room) => room.timer.set({ visible: false }),
  timer_start: (room, { device }) => room.timer.start(device.id),
  timer_pause: (room) => room.timer.pause(),
  timer_reset: (room, { data }) => room.timer.reset(Number(data.duration_ms), String(data.position)),
  timer_position: (room, { data }) => room.timer.set({ position: String(data.position) }),
  timer_adjust: (room, { data }) => {
    const { duration, remainingTime } = room.timer;
    const adjust = Number(data.adjust_ms);
    const rest = Math.max(0, remainingTime + adjust);
    room.timer.set({ duration: Math.max(rest, duration + adjust), remainingTime: rest });
  },

  set_link: (room, { data, device: { id, name } }) => {
    room.set({ link_v2: data.link ? { id, link: data.link, name } : null });
  },
  set_message: (room, { data, device: { id, name } }) => {
    room.set({ message: data.message ? { id, message: data.message, name } : null });
  },
};
