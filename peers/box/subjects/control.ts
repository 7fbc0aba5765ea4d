/*
 * Keeps track of which devices may use which screens, and of the requests for that control. The
 * room's state holds the list of screens by device, and each device carries the time of its open
 * request. Requests from clients, and devices that leave, derive a new list from the current one
 * and pass it to one function, which stores it and pushes it with a fresh count of requests.
 */
import type { Room } from '../room.ts';
import type { Subject } from '../subject.ts';
import { Refusal, type Call } from '../types.ts';

/** The screens that each device may use, by the id of the device. */
type Controls = Record<string, number[]>;

declare module '../room.ts' {
  interface State {
    control_id: string | null;
    control_list: Controls;
  }
}

const requestsOf = ({ devices }: Room) =>
  [...devices.values()].filter(({ controlRequestedAt }) => controlRequestedAt).length;

/**
 * Counts the requests at the moment of the push, so callers must set or clear `controlRequestedAt`
 * before they call this, even when the list itself stays the same.
 */
function setControls(room: Room, control_list: Controls) {
  // The first device in the list stands for all of them. An empty list gives null.
  const [control_id = null] = Object.keys(control_list);
  Object.assign(room.state, { control_id, control_list });
  room.push({ control_id, control_list, control_requests: requestsOf(room) });
}

function withoutDevice({ state }: Room, id: string) {
  const { [id]: _, ...others } = state.control_list;
  return others;
}

/**
 * Takes the screens from every device in the list. If `screens` is no array, each device loses all
 * it has. Devices left with no screens drop out, so they can't count as controllers.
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
  setControls(room, room.state.control_list);
}

/**
 * Ends a request for control. Presenters refuse a student's request. Students take their own request back, and also
 * lose the control that they have.
 */
function cancelControl(room: Room, call: Call) {
  const target = call.data.id === undefined ? call.device : deviceOf(room, call);
  const isOwn = target === call.device;
  if (!isOwn && !call.device.presenter) throw new Refusal('permission');
  target.controlRequestedAt = undefined;
  room.tellAll('device_cancelled_control', { id: target.id });
  // A refusal by a presenter leaves the list as it is, but must still push the lower count of
  // requests.
  setControls(room, isOwn ? withoutDevice(room, target.id) : room.state.control_list);
}

function grantControl(room: Room, call: Call) {
  const target = deviceOf(room, call);
  const { screens = room.positions } = call.data;
  if (!Array.isArray(screens)) throw new Refusal('parameters');
  target.controlRequestedAt = undefined;
  // A screen has one controller at a time, and the new grant replaces what the target had. With a:
  // [0, 1] and b: [2], granting 1 to b gives a: [0] and b: [1].
  setControls(room, { ...withoutScreens(room.state.control_list, screens), [target.id]: screens as number[] });
}

function kick(room: Room, call: Call) {
  const students = [...room.devices.values()].filter(({ presenter }) => !presenter);
  // Without an id, all students must go, but no presenters. An id can also name a presenter.
  const chosen = call.data.id === undefined ? students : [deviceOf(room, call)];
  for (const device of chosen) {
    room.tell(device.id, 'kicked', {});
    room.leave(device);
  }
}

/** Lists the devices in the room, and lets presenters give students control of the screens. */
export default {
  state: () => ({ control_id: null, control_list: {} }),
  computed: (room) => ({ control_requests: requestsOf(room) }),
  seenBy: {
    // Clients know only one controller. When several devices have control, each is told that it is the controller.
    control_id: (controller, { id }, { state }) => (state.control_list[id] ? id : controller),
  },
  onEmpty: ({ state }) => void Object.assign(state, { control_id: null, control_list: {} }),
  onLeave: (room, { id }) => setControls(room, withoutDevice(room, id)),
  requests: {
    get_list: {
      isForPresenters: true,
      answer: (room, { device }) => ({
        list: [...room.devices.values()].filter((other) => other !== device).map((other) => room.describe(other)),
      }),
    },
    control_request: { versions: [1, 1], answer: requestControl },
    control_cancel: { may: { id: 'string' }, answer: cancelControl },
    control_grant: {
      must: { id: 'string', version: 'number' },
      may: { screens: 'list' },
      isForPresenters: true,
      answer: grantControl,
    },
    control_revoke: {
      must: { version: 'number' },
      may: { screens: 'list' },
      isForPresenters: true,
      // Without `screens`, this empties the whole list.
      answer: (room, { data }) => setControls(room, withoutScreens(room.state.control_list, data.screens)),
    },
    kick: { may: { id: 'string' }, isForPresenters: true, answer: kick },
  },
} satisfies Subject;
