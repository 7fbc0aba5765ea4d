import { setTimeout as wait } from 'node:timers/promises';
import { checkFields } from './fields.ts';
import type { Box } from './index.ts';
import type { Socket } from './link.ts';
import { Refusal, type Device, type Fields } from './types.ts';

/** Makes a request fail, wait or stay without an answer. */
export interface Fault {
  refuse?: string;
  delay?: number;
  /** Leaves the request without an answer for ever. */
  silent?: boolean;
  /** How many requests have the fault. By default, all have it. */
  times?: number;
}

const SECRET = /password|token$/;
/** Older requests leave the log, so that a box can run for days without filling the memory. */
const MOST_LOGGED = 10_000;

const textOf = (value: unknown) => (typeof value === 'string' ? value : '');
const masked = (key: string, value: unknown) => (SECRET.test(key) && typeof value === 'string' ? '•••' : value);

/** Handles a request. Call `finish` after the reply is sent: it sends what clients must get later than the reply. */
export async function obey({ room }: Box, device: Device, name: string, data: Fields) {
  const later: (() => void)[] = [];
  const request = Object.hasOwn(room.requests, name) ? room.requests[name] : undefined;
  if (room.devices.get(device.id) !== device) throw new Refusal('unauthenticated');
  if (!request || !room.features.understands(name, data.version)) throw new Refusal('parameters');
  checkFields(request, data);
  if (request.isForPresenters && !device.presenter) throw new Refusal('permission');
  const answer = await request.answer(room, { afterReply: (task) => later.push(task), data, device });
  return { answer: answer ?? {}, finish: () => later.forEach((task) => task()) };
}

function enter({ door }: Box, socket: Socket, name: string, data: Fields) {
  const isGuest = name === 'handshake_guest';
  const { person, room_code_token } = door.enter(data, isGuest);
  const device: Device = {
    ...person,
    features: Array.isArray(data.features) ? data.features.map(textOf) : [],
    follows: new Set(),
    id: textOf(data.session_id),
    platform: textOf(data.platform),
    socket,
    userId: textOf(isGuest ? data.code : data.email),
    userType: isGuest ? 'guest' : 'user',
  };
  return { device, room_code_token };
}

function faultOf({ faults }: Box, name: string): Fault {
  const fault = faults[name];
  if (fault?.times === undefined) return fault ?? {};
  fault.times -= 1;
  return fault.times < 0 ? {} : fault;
}

/** Serves the link of one client. Each request gets exactly one reply. */
export function converse(box: Box, socket: Socket) {
  const { room } = box;
  let device: Device | undefined;

  const act = async (name: string, data: Fields) => {
    if (name.startsWith('handshake')) {
      const { device: entered, room_code_token } = enter(box, socket, name, data);
      device = entered;
      const answer = { features: room.features.list, id: entered.id, room_code_token };
      return { answer, finish: () => room.join(entered) };
    }
    if (!device) throw new Refusal('unauthenticated');
    return obey(box, device, name, data);
  };

  const answer = async (name: string, data: Fields) => {
    const { request_id } = data;
    const { delay, refuse, silent } = faultOf(box, name);
    if (delay) await wait(delay);
    if (silent) return;
    let finish = () => {};
    try {
      if (refuse) throw new Refusal(refuse);
      const done = await act(name, data);
      socket.emit(name, { request_id, success: true, ...done.answer });
      finish = done.finish;
    } catch (error) {
      if (!(error instanceof Refusal)) console.error(`the box failed at ${name}`, error);
      const { details, message } = error instanceof Refusal ? error : new Refusal('internal');
      socket.emit(name, { request_id, success: false, reason: message, ...details });
    }
    finish();
  };

  socket.use(([name, record], next) => {
    const data = (record ?? {}) as Fields;
    const copy = JSON.parse(JSON.stringify(data), masked) as Fields;
    box.log.push({ name, data: copy });
    if (box.log.length > MOST_LOGGED) box.log.shift();
    // A subject has its own listener for this message.
    if (socket.listenerCount(name) > 0) return next();
    if (name !== 'disconnecting') box.attend(() => answer(name, data));
    else if (device) room.leave(device);
    next();
  });
  socket.on('disconnect', () => device && room.miss(device));
}
