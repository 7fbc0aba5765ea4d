/*
 * Turns an applet's requests about control of the displays into calls on the room's socket.
 * `carryOut` checks `needs` before it calls `run`, so the functions here don't look at the
 * switches again. Entries with an `answer` return data for the page, and the others report failure
 * by rejecting or returning false.
 */
import { controlStatus } from '../state.ts';
import type { SomeHandlers } from './handler.ts';

const needs = ['enable_student_control' as const];

/** Handles an applet's requests about the devices in the room, such as to give a device control of the displays. */
export default {
  'get-control-status': { needs, answer: 'get-control-status-response', run: controlStatus },
  'request-control': { needs, run: ({ socket }) => socket.requestControl() },
  'cancel-control': { needs, run: ({ socket }, { device_id }) => socket.cancelControl(device_id) },
  'grant-control': {
    needs,
    // The device's pending request is cleared only after the grant has gone through. If
    // `grantControl` rejects, the request stays pending.
    run: async ({ connectedDevices, socket }, { device_id }) => {
      await socket.grantControl(device_id);
      const device = connectedDevices.deviceInfo.find(({ id }) => id === device_id);
      if (device) device.controlRequestedAt = null;
    },
  },
  'revoke-control': {
    needs,
    run: async ({ socket }) => {
      await socket.revokeControl();
    },
  },
  'share-screen': {
    needs,
    run: async ({ socket }, { device_id }) => {
      await socket.shareOtherScreen(device_id);
    },
  },
  'get-room-devices': {
    needs: ['enable_student_control', 'enable_user_roles_listing'],
    answer: 'get-room-devices-response',
    run: ({ connectedDevices, currentUser, logger, socket }) => {
      if (!currentUser.isPresenter) {
        logger.warn('got get-room-devices message from non-presenter');
        return false;
      }
      const controls = socket.controlList ?? {};
      // A device missing from `controls` gets no screens and no control. A device listed with an
      // empty array has control, but no screens.
      const devices = connectedDevices.deviceInfo.map((device) => ({
        control_requested: device.controlRequestedAgo !== null,
        control_screens: controls[device.id] ?? [],
        device_id: device.id,
        has_control: Object.hasOwn(controls, device.id),
        is_presenter: device.isPresenter,
        name: device.name,
        platform: device.platform ?? '',
      }));
      return { devices };
    },
  },
} satisfies SomeHandlers;
