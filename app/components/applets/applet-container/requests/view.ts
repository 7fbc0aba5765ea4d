import { next } from '@ember/runloop';
import type { SomeHandlers } from './handler.ts';

/**
 * Handles an applet's requests about its place in this client, such as the request for full screen. Also ends the
 * applet for the whole room when its page asks for this.
 */
export default {
  'get-client-applet-visibility': {
    needs: ['enable_client_view_mode'],
    answer: 'get-client-applet-visibility-response',
    run: ({ isVisible }) => ({ visible: isVisible }),
  },
  'set-client-view-mode': {
    run: ({ logger, view }, { mode }) => {
      logger.info('setting client view mode', { mode });
      view.apply(mode);
    },
  },
  'set-client-captions': {
    needs: ['enable_client_captions'],
    run: ({ applet, logger }, { captions }) => {
      logger.info('setting applet captions');
      applet.captions = [...captions];
    },
  },
  'set-client-can-leave-room': {
    needs: ['enable_client_can_leave_room'],
    run: ({ applet }, { canLeaveRoom }) => {
      applet.canLeaveRoom = canLeaveRoom;
    },
  },
  'navigate-home': {
    run: (container) => {
      container.logger.info('navigating home from applet');
      // The applet's page must get the answer to this request first. Only then change the view and leave the applet's
      // screen, because the client tells the page about both.
      next(() => {
        if (container.isDestroying) return;
        container.view.apply('normal');
        container.router.transitionTo('home.rooms.room');
      });
    },
  },
  'stop-applet': {
    run: async ({ logger, socket }) => {
      logger.info('stopping applet');
      await socket.stopApplet();
    },
  },
} satisfies SomeHandlers;
