import { booleanP, numberP, objectP, unknownP } from '../../../lib/validation/index.ts';
import type Room from '../index.ts';
import { field, message } from '../subject.ts';

export interface Events {
  livestream_freeze: [boolean];
  livestream_permitted: [boolean];
  start_consumer: [];
  stop_consumer: [];
}

/** A stream that students watch on their own devices. */
export const state = {
  /** How many watch this client's stream. */
  classroomStreamViewerCount: field(0),
  livestreamConfig: field<{ allow_all: boolean } | null>(null),
  livestreamPermitted: field(false),
};

export const methods = {
  livestreamConfigure: (room: Room, configuration: { allow_all: boolean }) =>
    room.request('livestream_configure', configuration),
  livestreamMediasoupMessage: (room: Room, message_type: string, payload: object) =>
    room.request('livestream_mediasoup_message', { message_type, payload }),
};

export const messages = {
  livestream_config: message(objectP({ allow_all: booleanP }), (room, configuration) => {
    room.livestreamConfig = configuration;
  }),
  livestream_freeze: message(objectP({ freeze: booleanP }), (room, { freeze }) => {
    room.trigger('livestream_freeze', freeze);
  }),
  livestream_permitted: message(objectP({ permitted: booleanP }), (room, { permitted }) => {
    room.livestreamPermitted = permitted;
    room.trigger('livestream_permitted', permitted);
  }),
  start_consumer: message(unknownP, (room) => room.trigger('start_consumer')),
  stop_consumer: message(unknownP, (room) => room.trigger('stop_consumer')),
  viewer_count: message(objectP({ viewer_count: numberP }), (room, { viewer_count }) => {
    room.classroomStreamViewerCount = viewer_count;
    room.stream.streamer?.setConsumerCount?.(viewer_count);
  }),
};
