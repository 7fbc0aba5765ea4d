/*
 * Answers the requests that a client makes on its own, mostly with empty lists or no content.
 * Messages are the exception: they come from the state, limited to the caller's organisation, and
 * both reading and changing go through `messagesOf`. Clients are registered in the state on
 * `events/update_client`.
 */
import type { Message } from '../records.ts';
import { found } from '../reply.ts';
import { organisationOf, type Call, type Routes } from './route.ts';

const messagesOf = (call: Call) =>
  call.state.data.messages.filter((message) => message.organisation_id === organisationOf(call));

const withAddresses = ({ base }: Call, message: Message) => ({
  ...message,
  avatar: base + message.avatar,
  content: base + message.content,
});

const messageOf = (call: Call) => found(messagesOf(call).find(({ id }) => id === call.params.id));

/** What every signed-in client asks for by itself. */
export const everydayRoutes: Routes = {
  'GET messages': (call) => ({ messages: messagesOf(call).map((message) => withAddresses(call, message)) }),
  'PUT messages/:id': (call) => ({
    message: withAddresses(call, Object.assign(messageOf(call), { opened_at: new Date().toISOString() })),
  }),
  'DELETE messages/:id': (call) => {
    const message = messageOf(call);
    call.state.data.messages = call.state.data.messages.filter((other) => other !== message);
  },
  'GET announcement_groups': () => ({ announcement_groups: [] }),
  'GET video_announcement_groups': () => ({ video_announcement_groups: [] }),
  'GET heartbeating_room_ips': () => ({ box_ips: [] }),
  'GET ice_servers': () => ({ ice_servers: [] }),
  'GET nudge': () => undefined,
  'GET asknicely/inappsurvey': () => undefined,
  'POST events/update_client': ({ state, party, body }) => {
    // Picks two fields, so the `organisation_id` of the client record stays out of the answer.
    const { id, auth_token } = state.registerClient(found(party), body.client?.hardware_id);
    return { client: { id, auth_token } };
  },
  'POST events/user': () => ({ success: true }),
  'GET ping': () => undefined,
};

export const openEverydayRoutes: Routes = {
  'GET versions/client': () => ({ update_available: false }),
};
