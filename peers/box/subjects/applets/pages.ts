import { randomUUID } from 'node:crypto';
import type { Room } from '../../room.ts';
import { Refusal, type Call, type Fields } from '../../types.ts';

interface Message {
  message_id: string;
  payload?: Fields;
  type: string;
}

const envelope = (type: string, payload?: Fields) => ({ message_id: randomUUID(), payload, source: 'duru-box', type });

/** Sends a message to the applet's pages in all clients, or in all clients but `except`. */
function tellPages(room: Room, type: string, payload?: Fields, except?: string) {
  for (const id of room.devices.keys()) {
    if (id !== except) room.tell(id, 'applet_message_to_client', { message: envelope(type, payload) });
  }
}

function change(room: Room, changes: Partial<NonNullable<Room['state']['activeApplet']>>) {
  const { activeApplet } = room.state;
  if (activeApplet) room.set({ activeApplet: { ...activeApplet, ...changes } });
}

/** The box's answers to requests of applet pages, by type. Each returns the payload of the answer, if there is one. */
const ANSWERS: Record<string, (room: Room, payload: Fields, call: Call) => Fields | void> = {
  applet: (room, payload, { device }) => tellPages(room, 'applet', payload, device.id),
  ready: ({ state }) => ({
    custom_params: state.activeApplet?.custom_params,
    features: ['box-captions'],
    mode: 'control',
  }),
  'get-user-roles': (_room, _payload, { device }) => ({ admin: false, presenter: device.presenter }),
  'set-box-captions': (room, { captions }) => change(room, { captions: captions as string[] }),
};

/** Answers a request of an applet's page. The client passes on the requests that it doesn't answer itself. */
export function answerPage(room: Room, call: Call) {
  const { message_id, payload = {}, type } = call.data.message as Message;
  const answer = Object.hasOwn(ANSWERS, type) ? ANSWERS[type] : undefined;
  if (!room.state.activeApplet || !answer) throw new Refusal('parameters');
  const told = answer(room, payload, call);
  const response = told && envelope(`${type}-response`, told);
  return { for_message_id: message_id, response, source: 'duru-box' };
}
