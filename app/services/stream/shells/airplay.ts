import type Share from '../share.ts';
import type StreamService from '../index.ts';

/**
 * Adds a box to the operating system's own menu for screen mirroring, where the user then starts the share. Resolves
 * with false if the room's box hasn't sent the data for this menu entry.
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
    const clear = await platform.host.receivers?.announce(streamRoom.spoofedRoom, targetAirplayPort);
    if (clear) {
      share.onStop(() => {
        logger.info('clearing spoof');
        return clear();
      });
    }
  } catch (error) {
    // Adding the box to the system's menu for screen mirroring has failed. Only log this error: the user may still find
    // the box there.
    logger.error(`dnsspoof ${platform.isPhoneShell ? 'plugin' : 'module'} not present`, { error });
  }
  return true;
}
