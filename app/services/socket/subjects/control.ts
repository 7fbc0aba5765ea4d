import type Room from '../index.ts';
import { amountP, fieldsP, listP, mapP, textP } from '../shapes.ts';
import { field, message } from '../subject.ts';

export interface Events {
  control_id_changed: [string | null];
  control_list_changed: [Record<string, number[]> | null];
  device_cancelled_control: [string];
  device_requested_control: [string];
  lost_control: [];
}

/** Who may put something on which displays. */
export const state = {
  controlId: {
    key: 'control_id',
    shape: textP,
    empty: null,
    changed: (room: Room, before: string | null) => {
      if (room.inControl) room.requestingControl = false;
      else if (before === room.id) room.trigger('lost_control');
      room.trigger('control_id_changed', room.controlId);
    },
  },
  /** The screens that each device controls. */
  controlList: {
    key: 'control_list',
    shape: mapP(listP(amountP)),
    empty: null,
    changed: (room: Room) => room.trigger('control_list_changed', room.controlList),
  },
  /** How many devices ask for control. */
  controlRequests: { key: 'control_requests', shape: amountP, empty: 0 },
  /** This client is one of them. */
  requestingControl: field(false),
};

export const getters = {
  inControl: (room: Room) => room.controlId === room.id,
  inPresenterControl: (room: Room) => room.currentUser.isPresenter || room.isOpen,
  currentlyInControl: (room: Room) => room.inPresenterControl || room.inControl,
  notInControl: (room: Room) => !room.currentlyInControl,

  /** The screens that this client controls. */
  myControls: (room: Room) => room.controlList?.[room.currentUser.sessionId] ?? [],
  noControls: (room: Room) => (room.controlList ? Object.keys(room.controlList).length === 0 : room.controlId === null),

  giveControlEnabled: (room: Room) =>
    room.session.read('organisation')?.market === 'education' && !room.isOpen && !room.studentLock,
};

const mayGiveControl = (room: Room) => room.currentUser.isPresenter && room.hasControlFeature;
const version = (room: Room) => (room.hasQuadrantsFeature ? 2 : 1);

/** Requests that the user's role or the box rules out aren't sent, and count as done: nobody has to ask before. */
export const methods = {
  requestControl: async (room: Room) => {
    if (!room.platform.hasPermissionsToShare) {
      room.showShareScreenPermissionsModal = true;
      throw new Error('the screen may not be shared');
    }
    if (room.currentUser.isPresenter || !room.hasControlFeature) return;
    await room.request('control_request');
    room.requestingControl = true;
  },

  /** A presenter turns a device's request down; a student withdraws theirs, or gives control up. */
  cancelControl: async (room: Room, id?: string) => {
    if (!room.hasControlFeature) return;
    if (!room.currentUser.isPresenter) await room.stopMyDisplays();
    await room.request('control_cancel', { id });
    room.requestingControl = false;
  },

  grantControl: async (room: Room, id: string, screens?: number[]) =>
    mayGiveControl(room) ? room.request('control_grant', { id, screens, version: version(room) }) : undefined,

  grantControlAndShare: async (room: Room, id: string, screens?: number[]) => {
    await room.shareOtherScreen(id, screens);
    await room.grantControl(id, screens);
  },

  /** Comes before everything that takes a display: its controller loses it. */
  revokeControl: async (room: Room, screens?: number[]) =>
    mayGiveControl(room) ? room.request('control_revoke', { screens, version: version(room) }) : undefined,
};

const deviceP = fieldsP({ id: textP });

export const messages = {
  device_cancelled_control: message(deviceP, (room, { id }) => {
    if (id === room.id) room.requestingControl = false;
    room.trigger('device_cancelled_control', id);
  }),
  device_requested_control: message(deviceP, (room, { id }) => room.trigger('device_requested_control', id)),
};
