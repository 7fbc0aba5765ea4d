import type { TextKey } from '../../../lib/texts.ts';
import { anyRecordP, fieldsP, stringP } from '../../../lib/validation/index.ts';
import type SocketService from '../index.ts';
import { message } from '../subject.ts';

export interface Events {
  emergency: [Record<string, unknown> | null];
}

/** Emergencies and other notices that the box has for the user. */
export const state = {
  emergency: {
    key: 'emergency',
    shape: anyRecordP,
    empty: null,
    changed: (socket: SocketService) => socket.trigger('emergency', socket.emergency),
  },
};

const NOTICES = new Map<string, { icon: string; text: TextKey }>([
  ['quadrants_deferred', { icon: 'information', text: 'service_socket.notice_quadrants_deferred' }],
  ['stream_error', { icon: 'warning-circle', text: 'service_socket.notice_stream_error' }],
  ['stream_missing', { icon: 'warning-circle', text: 'service_socket.notice_stream_missing' }],
  ['video_error', { icon: 'warning-circle', text: 'service_socket.notice_video_error' }],
]);

export const messages = {
  notice: message(fieldsP({ topic: stringP }), ({ intl, notifications }, { topic }) => {
    const notice = NOTICES.get(topic);
    if (notice) notifications.show(notice.icon, intl.t(notice.text), [], { persistAfterTransition: true });
  }),
};
