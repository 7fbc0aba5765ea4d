import type Share from '../share.ts';
import type StreamService from '../index.ts';

/**
 * Adds the box of a `spoofedRoom` to the operating system's own menu, where the user starts the share. The room's own
 * box has redirected the share to this box, which the menu can't find by itself.
 */
export async function announce({ logger, platform, socket, targetAirplayPort }: StreamService, share: Share) {
  const { streamRoom } = socket;
  if (streamRoom?.type !== 'spoofedRoom') {
    logger.warn('spoofed room unavailable', { streamRoom: streamRoom?.type });
    return false;
  }
  const { boxId, ipAddress, macAddress, name, pairPublicKey } = streamRoom.spoofedRoom;
  logger.info('spoofing', {
    ip: ipAddress,
    mac: macAddress,
    name,
    pair_id: boxId,
    pair_public_key: pairPublicKey ?? '',
    port: targetAirplayPort,
  });
  try {
    const clear = await platform.receivers?.announce(streamRoom.spoofedRoom, targetAirplayPort);
    if (clear) {
      share.onStop(() => {
        logger.info('clearing spoof');
        return clear();
      });
    }
  } catch (error) {
    // Don't end the share here: the user may still reach the box by other means.
    logger.error(`dnsspoof ${platform.isPhoneShell ? 'plugin' : 'module'} not present`, { error });
  }
  return true;
}
