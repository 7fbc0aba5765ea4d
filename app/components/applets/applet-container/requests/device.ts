/*
 * Answers questions about the client from the container's services, and passes links and events on
 * to `platform` and `cloud`. `carryOut` calls these functions once the applet's switches allow it,
 * and wraps a returned object in the type named by `answer`. A returned false becomes a failed
 * acknowledgement without data.
 */
import { webAddress } from '../../../../lib/util/webAddress.ts';
import type { SomeHandlers } from './handler.ts';

/** Tells an applet facts about this device and its user. Also opens links and reports events for the applet. */
export default {
  'get-client-ip': {
    needs: ['enable_client_ip_discovery'],
    answer: 'get-client-ip-response',
    run: async ({ cloud, logger, socket }) => {
      try {
        const { box_ips } = await cloud.getReflectInfo();
        // Leaves out a missing room address and removes duplicates. With boxes A and B from the
        // cloud and B as the room's box, `reflectClientIp` gets two addresses, not three.
        const boxes = new Set([...box_ips, socket.room?.ip_address].filter((address) => typeof address === 'string'));
        return { client_ip: await socket.reflectClientIp([...boxes]) };
      } catch (error) {
        logger.error('unable to reflect client IP', { error });
        return false;
      }
    },
  },
  'get-client-token': {
    needs: ['enable_client_token'],
    answer: 'get-client-token-response',
    run: ({ storage }) => ({ token: storage.read('cached_client_auth_token') }),
  },
  'get-user-name': {
    needs: ['enable_client_user_name'],
    answer: 'get-user-name-response',
    run: ({ currentUser }) => ({ user_name: currentUser.name }),
  },
  'get-platform-info': {
    needs: ['enable_platform_info'],
    answer: 'get-platform-info-response',
    // `??` replaces only null and undefined, so a `hasMultipleMonitors` of false reaches the page
    // as false and not as unknown.
    run: async ({ intl, platform }) => ({
      hasMultipleMonitors: platform.hasMultipleMonitors ?? 'unknown_not_native',
      hasTouch: platform.hasTouch,
      iosModel: platform.iosModel,
      iosType: platform.iosType,
      isChrome: platform.isChrome,
      isPortable: platform.isPortable,
      isPwa: platform.isPwa,
      isSafari: platform.isSafari,
      locale: intl.primaryLocale ?? '',
      orientation: platform.currentOrientation,
      osVersion: platform.osVersion,
      osVersionFriendly: await platform.osVersionFriendly,
      platform: platform.platform,
      pwaVisitorIsMobile: platform.pwaVisitorIsMobile,
      screenHeight: screen.height,
      screenWidth: screen.width,
      subPlatform: platform.subPlatform ?? null,
      userAgent: platform.userAgent,
      wrapper: platform.wrapper,
    }),
  },
  'open-in-browser': {
    needs: ['enable_open_in_browser'],
    run: ({ logger, platform }, { url }) => {
      logger.info('opening in browser', { url });
      // If `webAddress` returns null, nothing is opened and the page learns that the request has
      // failed.
      const address = webAddress(url);
      if (address) platform.openInBrowser(address);
      return address !== null;
    },
  },
  'send-client-event': {
    needs: ['enable_client_events'],
    run: async ({ cloud, logger }, { data, name }) => {
      logger.info('send client event', { name });
      // `carryOut` takes anything except false for success. Without `Boolean`, an undefined result
      // would count as a sent event.
      return Boolean(await cloud.sendEvent(name, data));
    },
  },
} satisfies SomeHandlers;
