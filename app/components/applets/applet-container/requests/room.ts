import type { SomeHandlers } from './handler.ts';

/**
 * Tells an applet the room's access mode, whether students may ask for control of the displays, and whether the
 * displays are reserved for signage.
 */
export default {
  'get-client-room-access-mode': {
    needs: ['enable_client_room_access_mode'],
    answer: 'get-client-room-access-mode-response',
    run: ({ socket: { accessMode } }) => ({ accessMode }),
  },
  'get-room-student-lock': {
    needs: ['enable_get_room_student_lock'],
    answer: 'get-room-student-lock-response',
    run: ({ socket }) => ({ studentLock: !socket.giveControlEnabled }),
  },
  'get-client-signage-lock': {
    needs: ['enable_client_signage_lock'],
    answer: 'get-client-signage-lock-response',
    run: ({ socket: { signageLock } }) => ({ signageLock }),
  },
} satisfies SomeHandlers;
