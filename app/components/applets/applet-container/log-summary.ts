import { sanitise } from '../../../lib/logger/sanitise.ts';
import type { AppletMessage } from '../../../services/applet/envelope.ts';

const LONGEST = 500;

const typeOf = (data: Blob) => data.type || 'unknown type';

function summary(payload: unknown) {
  if (payload instanceof Blob) return `${payload.constructor.name} of ${payload.size} bytes, ${typeOf(payload)}`;
  if (payload instanceof ArrayBuffer || ArrayBuffer.isView(payload)) {
    return `${payload.constructor.name} of ${payload.byteLength} bytes`;
  }
  // Remove secrets before the payload becomes a text, because they are recognised by the keys of records.
  const clean = sanitise(payload);
  if (typeof clean === 'string') {
    return clean.length > LONGEST ? `${clean.slice(0, LONGEST)}… (${clean.length} chars)` : clean;
  }
  const text = typeof clean === 'object' ? JSON.stringify(clean) : '';
  return text.length > LONGEST ? `${text.slice(0, LONGEST)}… (truncated)` : clean;
}

/** Returns a copy of the message for the log, in which a long payload is shortened. */
export const forLog = (message: AppletMessage) => ({ ...message, payload: summary(message.payload) });
