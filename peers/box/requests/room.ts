/*
 * Answers requests about the room as a whole: control of its screens, its devices, settings,
 * timer, link and message. Control has two parts: controlRequestedAt on a device marks an open
 * request, and control_list in the state maps device ids to the screens they hold. The control
 * handlers never alter that list in place; they hand a list to room.setControls.
 */
import type { Room } from '../room.ts';
import { setting } from '../settings.ts';
import { Refusal, type Call, type Handlers } from '../types.ts';

type Controls = Record<string, number[]>;

/**
 * Screens that aren't an array stand for all of them, so the result is empty. From { a: [1, 2], b:
 * [2] }, taking [2] leaves { a: [1] }: a device with nothing left loses its key too.
 */
function withoutScreens(list: Controls, screens: unknown): Controls {
  const rest = Object.entries(list).map(([id, own]): [string, number[]] => [
    id,
    Array.isArray(screens) ? own.filter((position) => !screens.includes(position)) : [],
  ]);
  return Object.fromEntries(rest.filter(([, own]) => own.length > 0));
}

function deviceOf(room: Room, { data }: Call) {
  const device = room.devices.get(String(data.id));
  if (!device) throw new Refusal('parameters');
  return device;
}

function requestControl(room: Room, { device }: Call) {
  if (room.state.student_lock) throw new Refusal('permission');
  device.controlRequestedAt = Date.now();
  room.tellAll('device_requested_control', { id: device.id });
  room.setControls(room.state.control_list);
}

/** A presenter turns a request down; a student takes it back, and with it the control that came of it. */
function cancelControl(room: Room, call: Call) {
  const target = call.data.id === undefined ? call.device : deviceOf(room, call);
  const isOwn = target === call.device;
  if (!isOwn && !call.device.presenter) throw new Refusal('permission');
  target.controlRequestedAt = undefined;
  room.tellAll('device_cancelled_control', { id: target.id });
  // The list without the target is used only when a device cancels for itself. A presenter who
  // turns down a new request leaves control granted earlier in place.
  const { [target.id]: _, ...others } = room.state.control_list;
  room.setControls(isOwn ? others : room.state.control_list);
}

function grantControl(room: Room, call: Call) {
  const target = deviceOf(room, call);
  const { screens = room.positions } = call.data;
  if (!Array.isArray(screens)) throw new Refusal('parameters');
  target.controlRequestedAt = undefined;
  // Taking the screens from everyone first keeps two devices from holding the same one. The
  // target's entry is replaced, not extended: with { a: [1], b: [2] }, granting [2] to a gives {
  // a: [2] }.
  room.setControls({ ...withoutScreens(room.state.control_list, screens), [target.id]: screens as number[] });
}

function kick(room: Room, call: Call) {
  const students = [...room.devices.values()].filter(({ presenter }) => !presenter);
  // Without an id, all students go and presenters stay; an id may name anyone.
  const chosen = call.data.id === undefined ? students : [deviceOf(room, call)];
  for (const device of chosen) {
    // The message must go out before leave, which deletes the device from the map where tell looks
    // it up.
    room.tell(device.id, 'kicked', {});
    room.leave(device);
  }
}

export const roomRequests: Handlers<Room> = {
  set_config: (_room, { data, device }) => void (device.config = data),
  control_request: requestControl,
  control_cancel: cancelControl,
  set_link: (room, { data: { link }, device: { id, name } }) => {
    room.set({ link_v2: link ? { id, link, name } : null });
  },
};

/** What only presenters may ask for. */
export const presenterRequests: Handlers<Room> = {
  get_list: (room, { device }) => ({
    list: [...room.devices.values()].filter((other) => other !== device).map((other) => room.describe(other)),
  }),
  control_grant: grantControl,
  // Without screens in the request, everybody loses control.
  control_revoke: (room, { data }) => room.setControls(withoutScreens(room.state.control_list, data.screens)),
  kick,

  set_access_mode: setting('access_mode'),
  set_room_mute: setting('room_mute'),
  set_chain_echo: setting('chain_echo'),
  set_signage_disable: setting('signage_disable'),
  set_quadrants: (room, { data }) => room.set({ quadrants: data.quadrants === true }),

  timer_show: (room) => room.timer.set({ visible: true }),
  timer_hide: (room) => room.timer.set({ visible: false }),
  timer_start: (room, { device }) => room.timer.start(device.id),
  timer_pause: (room) => room.timer.pause(),
  timer_reset: (room, { data }) => room.timer.reset(Number(data.duration_ms), String(data.position)),
  timer_position: (room, { data }) => room.timer.set({ position: String(data.position) }),
  timer_adjust: (room, { data }) => room.timer.adjust(Number(data.adjust_ms)),

  // An empty message takes the current one away.
  set_message: (room, { data: { message }, device: { id, name } }) => {
    room.set({ message: typeof message === 'string' && message ? { id, message, name } : null });
  },
};
