import { atMost } from '../../../lib/util/inTime.ts';
import { sleep } from '../../../lib/util/sleep.ts';
import type SocketService from '../index.ts';
import { amountP, fieldsP, textP } from '../../../lib/validation/index.ts';
import { tolerantListP, tolerantMapP } from '../../../lib/validation/tolerant.ts';
import { field, keptField, message } from '../subject.ts';

const REVOKE_TIMEOUT_MS = 1500;
/** After a request for control of the displays, a student must wait for this time before the next request. */
const REQUEST_LOCK_MS = 5000;

export interface Events {
  control_id_changed: [string | null];
  control_list_changed: [Record<string, number[]> | null];
  device_cancelled_control: [string];
  device_requested_control: [string];
  lost_control: [];
}

/**
 * Control: the right to put something on certain screens of the room, which a presenter gives to another user's device.
 */
export const state = {
  controlId: {
    key: 'control_id',
    shape: textP,
    empty: null,
    changed: (socket: SocketService, before: string | null) => {
      if (socket.inControl) socket.requestingControl = false;
      else if (before === socket.id) socket.trigger('lost_control');
      socket.trigger('control_id_changed', socket.controlId);
    },
  },
  /**
   * The numbers of the room's screens on which each device has been allowed to show something. The keys are the ids of
   * the devices.
   */
  controlList: {
    key: 'control_list',
    shape: tolerantMapP(tolerantListP(amountP)),
    empty: null,
    changed: (socket: SocketService) => socket.trigger('control_list_changed', socket.controlList),
  },
  /** The number of devices that ask for control. */
  controlRequests: { key: 'control_requests', shape: amountP, empty: 0 },
  /** Is true while this client asks for control. */
  requestingControl: field(false),
  requestLocked: keptField(false),
};

export const getters = {
  inControl: (socket: SocketService) => socket.controlId === socket.id,
  inPresenterControl: (socket: SocketService) => socket.currentUser.isPresenter || socket.isOpen,
  currentlyInControl: (socket: SocketService) => socket.inPresenterControl || socket.inControl,
  notInControl: (socket: SocketService) => !socket.currentlyInControl,
  /** Whether the button to ask for control has to wait. The same button withdraws a request, and gives control back. */
  mustWaitToRequest: (socket: SocketService) => socket.requestLocked && !socket.requestingControl && !socket.inControl,

  /** The numbers of the room's screens on which this client has been allowed to show something. */
  myControls: (socket: SocketService) => socket.controlList?.[socket.currentUser.sessionId] ?? [],
  noControls: (socket: SocketService) =>
    socket.controlList ? Object.keys(socket.controlList).length === 0 : socket.controlId === null,

  giveControlEnabled: (socket: SocketService) =>
    socket.session.read('organisation')?.market === 'education' && !socket.isOpen && !socket.studentLock,
};

const mayGiveControl = (socket: SocketService) => socket.currentUser.isPresenter && socket.hasControlFeature;
const version = (socket: SocketService) => (socket.hasQuadrantsFeature ? 2 : 1);

/** If the user's role or the box doesn't allow a request about control, these methods just don't send it. */
export const methods = {
  requestControl: async (socket: SocketService) => {
    if (!socket.platform.hasPermissionsToShare) {
      socket.showShareScreenPermissionsModal = true;
      throw new Error('the screen may not be shared');
    }
    if (socket.currentUser.isPresenter || !socket.hasControlFeature) return;
    socket.requestLocked = true;
    void sleep(REQUEST_LOCK_MS).then(() => (socket.requestLocked = false));
    await socket.request('control_request');
    socket.requestingControl = true;
  },

  /**
   * Presenters refuse a device's request for control with this. Students withdraw their own request with it, or give up
   * the control that they have.
   */
  cancelControl: async (socket: SocketService, id?: string) => {
    if (!socket.hasControlFeature) return;
    if (!socket.currentUser.isPresenter) await socket.stopMyDisplays();
    await socket.request('control_cancel', { id });
    socket.requestingControl = false;
  },

  grantControl: async (socket: SocketService, id: string, screens?: number[]) =>
    mayGiveControl(socket) ? socket.request('control_grant', { id, screens, version: version(socket) }) : undefined,

  grantControlAndShare: async (socket: SocketService, id: string, screens?: number[]) => {
    await socket.shareOtherScreen(id, screens);
    await socket.grantControl(id, screens);
  },

  /**
   * Takes the control of these screens away from students, if this user is a presenter. Doesn't wait long for the box's
   * answer.
   */
  revokeControl: async (socket: SocketService, screens?: number[]) => {
    if (!mayGiveControl(socket)) return;
    const reply = socket.request('control_revoke', { screens, version: version(socket) });
    await atMost(reply, REVOKE_TIMEOUT_MS);
  },
};

const deviceP = fieldsP({ id: textP });

export const messages = {
  device_cancelled_control: message(deviceP, (socket, { id }) => {
    if (id === socket.id) socket.requestingControl = false;
    socket.trigger('device_cancelled_control', id);
  }),
  device_requested_control: message(deviceP, (socket, { id }) => socket.trigger('device_requested_control', id)),
};
