import { arrayP, objectP, unknownP, validate } from '../../lib/validation/index.ts';
import { sleep } from '../../lib/util/sleep.ts';
import type SocketService from './index.ts';
import type { DeliveryOptions, EmergencyBox } from './subjects/direct.ts';

const EMERGENCY_TIMEOUT_MS = 5000;
/** Until a box has answered, the client tells the next one when the last has been silent for this long. */
const EMERGENCY_PATIENCE_MS = 1000;

interface Delivery {
  emergency_id: string;
  emergency_token: string;
  is_cancelled: boolean;
}

const deliveryReply = objectP({ box_list: arrayP(objectP({ id: unknownP, result: unknownP })) });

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
export function flood(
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
