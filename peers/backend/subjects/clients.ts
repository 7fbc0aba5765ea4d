import { createHash, randomUUID } from 'node:crypto';
import { found } from '../reply.ts';
import type { Call, Subject } from '../subject.ts';

export interface Client {
  id: string;
  /** The token with which the client opens its sync link. */
  auth_token: string;
  organisation_id: string;
}

declare module '../state.ts' {
  interface Data {
    clients: Client[];
  }
}

/** A device gets the same client id each time, also after a restart of this backend. */
function register({ state, organisation, body }: Call) {
  const device = body.client?.hardware_id as string | undefined;
  const id = device ? String(createHash('sha256').update(device).digest().readUInt32BE()) : state.nextId();
  const client = { id, auth_token: randomUUID(), organisation_id: found(organisation) };
  state.data.clients.push(client);
  return { client: { id, auth_token: client.auth_token } };
}

/** Registers the devices on which the client runs, and takes what they report. */
export default {
  seed: () => ({ clients: [] }),
  routes: {
    'POST events/update_client': register,
    'POST events/user': () => ({ success: true }),
    'GET heartbeating_room_ips': () => ({ box_ips: [] }),
    'GET ping': () => undefined,
  },
} satisfies Subject;
