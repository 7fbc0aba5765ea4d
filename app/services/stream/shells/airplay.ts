import type Share from '../share.ts';
import type StreamService from '../index.ts';

/** The user shares in the system's own menu, which lists the box as a receiver. Those elsewhere are announced here. */
export async function announce({ logger, platform, socket, targetAirplayPort }: StreamService, share: Share) {
  const { streamRoom } = socket;
  if (streamRoom?.type !== 'spoofedRoom') {
    logger.warn('spoofed room unavailable', { streamRoom: streamRoom?.type });
    return false;
  }
  if (!platform.receivers) throw new Error('dnsspoof module not present');
  share.onStop(await platform.receivers.announce(streamRoom.spoofedRoom, targetAirplayPort));
  return true;
}
