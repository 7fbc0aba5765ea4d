import type Logger from '../../../lib/logger/index.ts';
import { objectP, stringP, validate } from '../../../lib/validation/index.ts';
import type { BoxAnnouncementHandle, DestinationBox } from '../../broadcast/boxes.ts';
import { flood } from '../flood.ts';
import type SocketService from '../index.ts';
import type { Announcement } from '../video-announcement.ts';

/** Requests to boxes that the client sends without entering their rooms. */

const REFLECTION_TIMEOUT_MS = 3000;

export interface EmergencyBox {
  id: string;
  ip_address: string | null;
  wildcard_hostname: string | null;
  /**
   * What has come of telling this box about an emergency or its end: "active" if the message is confirmed,
   * "unreachable" if the request to the box has failed, or another text, such as "unknown".
   */
  result?: string;
}

export interface DeliveryOptions {
  /**
   * Is aborted when the client sends a newer message about the same emergency, such as its end. The client then tells
   * no more boxes of the old message.
   */
  signal?: AbortSignal;
  /** Called when all boxes were tried, with the number of boxes that haven't confirmed the message. */
  whenThrough?: (unconfirmed: number) => void;
}

const reflectionReply = objectP({ connectivity: objectP({ client_ip: stringP }) });

async function reflect(address: string, logger: Logger) {
  const response = await fetch(`http://${address}:12800/reflect`, {
    signal: AbortSignal.timeout(REFLECTION_TIMEOUT_MS),
  });
  if (!response.ok) throw new Error(`reflect ${address} returned ${response.status}`);
  const reply: unknown = await response.json();
  logger.info('reflectClientIp', { reply });
  return validate(reply, reflectionReply).connectivity.client_ip;
}

/**
 * Finds out the IP address of this device, as a box sees it. Asks the other boxes only when the first one doesn't
 * answer.
 */
async function reflectClientIp({ logger }: SocketService, [first, ...others]: string[]) {
  try {
    if (!first) throw new Error('there is no box to ask');
    return await reflect(first, logger).catch(() => Promise.any(others.map((address) => reflect(address, logger))));
  } catch {
    throw new Error('Could not determine client IP: no box responded');
  }
}

/**
 * Prepares a live announcement for a box behind the relay. The returned object connects to the box, and starts and
 * stops the announcement.
 */
function announcementsVideo(
  socket: SocketService,
  box: DestinationBox,
  liveBroadcastId: string,
  groupId: string,
  sessionId: string,
  rtpCapabilities: Announcement['rtpCapabilities'],
  createConsumers: Announcement['createConsumers'],
  connectConsumers: Announcement['connectConsumers'],
  onEnd: Announcement['onEnd'],
): BoxAnnouncementHandle {
  const ids = { groupId, liveBroadcastId, sessionId };
  const handle = import('../video-announcement.ts').then(
    ({ default: VideoAnnouncement }) =>
      new VideoAnnouncement(socket, box, { ...ids, connectConsumers, createConsumers, onEnd, rtpCapabilities }),
  );
  return {
    connect: async () => (await handle).connect(),
    start: async () => (await handle).start(),
    stop: () =>
      void handle.then(
        (announcement) => announcement.stop(),
        () => {}, // the code for announcements couldn't be loaded, so there is none to stop
      ),
  };
}

export const methods = {
  floodEmergency: (
    socket: SocketService,
    emergency_id: string,
    emergency_token: string,
    boxes: EmergencyBox[],
    is_cancelled: boolean,
    options?: DeliveryOptions,
  ) => flood(socket, boxes, { emergency_id, emergency_token, is_cancelled }, options),
  reflectClientIp,
  announcementsVideo,
};
