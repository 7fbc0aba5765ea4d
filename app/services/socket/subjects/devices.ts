import { amountP, booleanP, fieldsP, stringP, textP, type Validated, wordsP } from '../../../lib/validation/index.ts';
import type SocketService from '../index.ts';
import { tolerantListP, maybeP } from '../../../lib/validation/tolerant.ts';
import { message } from '../subject.ts';

export const deviceP = fieldsP({
  control_requested_ago: maybeP(amountP),
  features: maybeP(tolerantListP(stringP)),
  id: maybeP(textP),
  name: maybeP(wordsP()),
  platform: maybeP(stringP),
  presenter: maybeP(booleanP),
  remote: maybeP(booleanP),
});
/** Another client in the room. */
export type DeviceRecord = Validated<typeof deviceP>;

const kickedP = maybeP(fieldsP({ room_id: maybeP(textP) }));

export interface Events {
  device_joined: [DeviceRecord];
  device_left: [string];
  kicked: [Validated<typeof kickedP>];
}

/** The other clients in the room. */
export const methods = {
  getDevices: (socket: SocketService) => socket.request('get_list'),
  /** Removes the device with this id from the room. Without an id, all students have to leave. */
  kick: (socket: SocketService, id?: string) => socket.request('kick', { id }),
};

export const messages = {
  device_joined: message(fieldsP({ device: deviceP }), (socket, { device }) => socket.trigger('device_joined', device)),
  device_left: message(fieldsP({ id: textP }), (socket, { id }) => socket.trigger('device_left', id)),
  kicked: message(kickedP, (socket, record) => socket.trigger('kicked', record)),
};
