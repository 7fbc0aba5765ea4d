import type Logger from '../../../lib/logger/index.ts';
import { arrayP, objectP, stringP, unknownP, validate } from '../../../lib/validation/index.ts';
import { loadPart } from '../../../lib/util/loadPart.ts';
import { sleep } from '../../../lib/util/sleep.ts';
import type { BoxAnnouncementHandle, DestinationBox } from '../../broadcast/boxes.ts';
import type SocketService from '../index.ts';
import type { Announcement } from '../video-announcement.ts';

/** Requests to boxes that the client sends without entering their rooms. */

const EMERGENCY_TIMEOUT_MS = 5000;
/** Until a box has answered, the client tells the next one when the last has been silent for this long. */
const EMERGENCY_PATIENCE_MS = 1000;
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

interface Delivery {
  emergency_id: string;
  emergency_token: string;
  is_cancelled: boolean;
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

const deliveryReply = objectP({ box_list: arrayP(objectP({ id: unknownP, result: unknownP })) });
const reflectionReply = objectP({ connectivity: objectP({ client_ip: stringP }) });

/**
 * Stores what a box has answered. Boxes tell each other about an emergency, so one answer can speak for many boxes. A
 * stored result changes only to "active", when the message is confirmed.
 */
function takeOver(boxes: EmergencyBox[], answer: { id: unknown; result: unknown }[]) {
  for (const box of boxes) {
    const result = answer.find(({ id }) => String(id) === String(box.id))?.result;
    if (result === 'active' || !box.result) box.result = typeof result === 'string' ? result : 'unknown';
  }
}

const activeOnes = (boxes: { id: unknown; result?: unknown }[]) =>
  boxes.filter(({ result }) => result === 'active').map(({ id }) => String(id));

function summary(boxes: EmergencyBox[]) {
  const counts = new Map([
    ['active', 0],
    ['unknown', 0],
    ['unreachable', 0],
  ]);
  for (const { result = 'unknown' } of boxes) counts.set(result, (counts.get(result) ?? 0) + 1);
  return [...counts].map(([result, count]) => `${count} ${result}`).join(', ');
}

/**
 * Tells the boxes of an emergency, or of its end, one after the other, because a box passes the message on and tells
 * which others have it. Dead boxes at the head of the list must not hold that up, so the client waits only briefly for
 * each until one has answered. Resolves when the first box has answered, and rejects when none has.
 */
function flood(
  socket: SocketService,
  boxes: EmergencyBox[],
  delivery: Delivery,
  { signal, whenThrough }: DeliveryOptions = {},
) {
  const { logger } = socket;
  const { promise, reject, resolve } = Promise.withResolvers<void>();
  const waiting = boxes.filter(({ result }) => result !== 'active');
  // The boxes that have confirmed the message, as their own answer or another box's answer says. `result` doesn't tell
  // this: it becomes "unreachable" when the client's own request to a box fails.
  const confirmed = new Set(activeOnes(boxes));

  let hasAnswered = false;

  async function deliver(box: EmergencyBox) {
    let text: string | undefined;
    try {
      const address = socket.getSocketAddress(box);
      if (!address) throw new Error('the box has no address');
      const response = await fetch(`${address}/emergency`, {
        method: 'POST',
        headers: { 'Content-Type': 'application/json' },
        body: JSON.stringify({ box_list: boxes, ...delivery }),
        signal: AbortSignal.timeout(EMERGENCY_TIMEOUT_MS),
      });
      text = await response.text();
      const { box_list } = validate(JSON.parse(text), deliveryReply);
      logger.info('emergency', { box_list });
      takeOver(boxes, box_list);
      for (const id of activeOnes(box_list)) confirmed.add(id);
      // If the client has told this box that an emergency has ended, any valid answer counts as a confirmation,
      // whatever result it contains.
      if (delivery.is_cancelled) confirmed.add(String(box.id));
      hasAnswered = true;
      resolve();
    } catch (error) {
      logger.warn('emergency error', { box: box.id, error, text });
      box.result = 'unreachable';
    }
  }

  async function deliverAll() {
    const deliveries: Promise<void>[] = [];
    for (const box of waiting) {
      if (signal?.aborted) return resolve();
      const delivery = deliver(box);
      deliveries.push(delivery);
      await (hasAnswered ? delivery : Promise.race([delivery, sleep(EMERGENCY_PATIENCE_MS)]));
    }
    await Promise.all(deliveries);
    logger.info('emergency flood', summary(boxes));
    if (!signal?.aborted) whenThrough?.(boxes.filter(({ id }) => !confirmed.has(String(id))).length);
    if (waiting.length === 0) resolve();
    else reject(new Error('no box has answered'));
  }

  void deliverAll();
  return promise;
}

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
  const handle = loadPart(() => import('../video-announcement.ts')).then(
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
