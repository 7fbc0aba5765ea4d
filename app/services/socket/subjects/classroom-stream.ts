import { booleanP, numberP, objectP, unknownP } from '../../../lib/validation/index.ts';
import type SocketService from '../index.ts';
import { field, message } from '../subject.ts';

export interface Events {
  livestream_freeze: [boolean];
  livestream_permitted: [boolean];
  start_consumer: [];
  stop_consumer: [];
}

/** The classroom stream, which students watch on their own devices. */
export const state = {
  /** The number of students who watch this client's stream. */
  classroomStreamViewerCount: field(0),
  livestreamConfig: field<{ allow_all: boolean } | null>(null),
  livestreamPermitted: field(false),
};

export const methods = {
  livestreamConfigure: (socket: SocketService, configuration: { allow_all: boolean }) =>
    socket.request('livestream_configure', configuration),
  livestreamMediasoupMessage: (socket: SocketService, message_type: string, payload: object) =>
    socket.request('livestream_mediasoup_message', { message_type, payload }),
};

export const messages = {
  livestream_config: message(objectP({ allow_all: booleanP }), (socket, configuration) => {
    socket.livestreamConfig = configuration;
  }),
  livestream_freeze: message(objectP({ freeze: booleanP }), (socket, { freeze }) => {
    socket.trigger('livestream_freeze', freeze);
  }),
  livestream_permitted: message(objectP({ permitted: booleanP }), (socket, { permitted }) => {
    socket.livestreamPermitted = permitted;
    socket.trigger('livestream_permitted', permitted);
  }),
  start_consumer: message(unknownP, (socket) => socket.trigger('start_consumer')),
  stop_consumer: message(unknownP, (socket) => socket.trigger('stop_consumer')),
  viewer_count: message(objectP({ viewer_count: numberP }), (socket, { viewer_count }) => {
    socket.classroomStreamViewerCount = viewer_count;
    socket.stream.streamer?.setConsumerCount?.(viewer_count);
  }),
};
