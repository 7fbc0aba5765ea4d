import { booleanP, stringP, type Validated } from '../../../lib/validation/index.ts';
import type Room from '../index.ts';
import { amountP, fieldsP, listP, maybeP, textP } from '../shapes.ts';
import { message } from '../subject.ts';

export const deviceP = fieldsP({
  control_requested_ago: maybeP(amountP),
  features: maybeP(listP(stringP)),
  id: maybeP(textP),
  name: maybeP(textP),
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

/** Who else is in the room. */
export const methods = {
  getDevices: (room: Room) => room.request('get_list'),
  /** Without an id every student has to leave. */
  kick: (room: Room, id?: string) => room.request('kick', { id }),
};

export const messages = {
  device_joined: message(fieldsP({ device: deviceP }), (room, { device }) => room.trigger('device_joined', device)),
  device_left: message(fieldsP({ id: textP }), (room, { id }) => room.trigger('device_left', id)),
  kicked: message(kickedP, (room, record) => room.trigger('kicked', record)),
};
