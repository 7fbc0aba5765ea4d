/*
 * Passes messages between clients and the boxes of rooms, by way of this backend. Each client
 * connection gets its own identity and its own set of routes. The client first identifies itself
 * to the destination 'relay', then asks there for a connection to a room, and from then on
 * addresses messages to the room's id. What the box sends comes back with that id as its source.
 * When the client disconnects, its routes are closed.
 */
import type { IncomingMessage } from 'node:http';
import { createRequire } from 'node:module';
import listen, { type Socket } from '../../box/link.ts';
import { isNear } from '../../visitors.ts';
import { organisationOf, type Party, type State } from '../state.ts';
import type { Subject } from '../subject.ts';

const PATH = '/relay/v1';

type Message = Record<string, any>;

/**
 * The socket client that speaks the boxes' protocol. It has no types, and no event for all messages: `onevent` gets
 * each of them.
 */
interface BoxLink {
  on(name: string, handler: () => void): void;
  emit(name: string, ...values: unknown[]): void;
  onevent: (packet: { data: [name: string, payload: unknown]; id?: number }) => void;
  /** Returns the function that acknowledges the message with this id. */
  ack(id: number): (payload: unknown) => void;
  close(): void;
}

/**
 * The package is loaded with require from an ES module, and the cast supplies the types.
 */
const dial = createRequire(import.meta.url)('socket.io-client-2') as (url: string, options: object) => BoxLink;

/** Passes messages between one client and one box. */
class Route {
  #link: BoxLink;
  /**
   * Functions that confirm a box's message, by the ack_id under which the client got it. They wait
   * here until the client acknowledges.
   */
  #unconfirmed = new Map<string, (payload: unknown) => void>();
  /**
   * Only goes up, so an ack_id isn't used twice within a route.
   */
  #count = 0;

  constructor(
    address: string,
    features: string,
    private tellClient: (message: Message) => void,
  ) {
    // With forceNew, each route has a connection of its own, even to the same address. Without
    // reconnection, a lost link stays lost until the client asks for a new one.
    this.#link = dial(address, { forceNew: true, query: { features }, reconnection: false, transports: ['polling'] });
    this.#link.on('connect', () => tellClient({ type: 'connect' }));
    // The client can't tell a failed attempt from a lost link: both arrive as 'disconnect'.
    for (const end of ['connect_error', 'disconnect']) this.#link.on(end, () => tellClient({ type: 'disconnect' }));
    // A packet with an id expects an acknowledgement. If the first such packet has id 7, the
    // client gets ack_id '1', and its later 'ack' with '1' calls the function made by ack(7).
    this.#link.onevent = ({ data: [name, payload], id }) => {
      if (id === undefined) return tellClient({ type: 'message', name, payload });
      const ack_id = String((this.#count += 1));
      this.#unconfirmed.set(ack_id, this.#link.ack(id));
      tellClient({ type: 'message_with_ack', name, payload, ack_id });
    };
  }

  /**
   * Handles what the client sends to the box. In 'message_with_ack' the ack_id is the client's own
   * and goes back with the reply; in 'ack' it is one that this route gave out. Other types are
   * ignored.
   */
  take({ ack_id, name, payload, type }: Message) {
    if (type === 'message') this.#link.emit(name, payload);
    else if (type === 'message_with_ack') {
      // A box that acknowledges without a value yields a null payload. A reply with an error_type
      // is passed on as an error, with its own fields.
      this.#link.emit(name, payload, (reply: Message | null = null) =>
        this.tellClient(
          reply?.error_type ? { type: 'error', ack_id, ...reply } : { type: 'ack', ack_id, payload: reply },
        ),
      );
    } else if (type === 'ack') {
      this.#unconfirmed.get(ack_id)?.(payload);
      // After this, a repeated acknowledgement finds nothing and does nothing.
      this.#unconfirmed.delete(ack_id);
    } else if (type === 'disconnect') this.close();
  }

  close() {
    this.#link.close();
  }
}

/**
 * The keys also decide which messages count as identification; hear treats other types as requests
 * to connect.
 */
const HEADERS: Record<string, (message: Message) => Record<string, string>> = {
  identify_client: ({ email, token }) => ({ 'x-user-email': email, 'x-user-token': token }),
  identify_client_guest: ({ code, token }) => ({ 'x-guest-code': code, 'x-guest-token': token }),
};

function serve(state: State, features: string, client: Socket) {
  let party: Party | undefined;
  const routes = new Map<string, Route>();
  const say = (source: string, message: Message) => client.emit('message', { source, message });

  const hear = (message: Message) => {
    const headers = HEADERS[message.type]?.(message);
    if (headers) {
      // A failed attempt clears an earlier identity, so later requests to connect are refused.
      party = state.partyOf(headers);
      return say('relay', party ? { type: 'client_identified' } : { type: 'error', remark: 'unknown client' });
    }
    const id = String(message.new_destination);
    const room = state.data.rooms.find((one) => one.id === id);
    // An unknown room is refused here as well: its organisation is undefined and differs from the
    // party's. The lines below rely on the room being present.
    if (message.type !== 'connect' || !party || room?.organisation_id !== organisationOf(party)) {
      return say('relay', { type: 'error', remark: 'not allowed' });
    }
    // A second request for the same room replaces the route. The old link must be closed first, as
    // nothing would refer to it afterwards.
    routes.get(id)?.close();
    routes.set(id, new Route(`http://${room.ip_address}:12800`, features, (reply) => say(id, reply)));
  };

  client.on('message', (record) => {
    const { destination, message } = record as { destination: string; message: Message };
    // Messages to a room without a route are dropped without an answer.
    if (destination === 'relay') hear(message);
    else routes.get(destination)?.take(message);
  });
  // Otherwise the links to the boxes would outlive the client.
  client.on('disconnect', () => routes.forEach((route) => route.close()));
}

/** Connects clients with boxes that they can't reach over their own network. */
export default {
  routes: {
    'GET ice_servers': () => ({ ice_servers: [] }),
  },
  start: ({ http, state }) => {
    const relay = listen(http, {
      allowRequest: ({ headers }: IncomingMessage, answer: (refusal: string | null, isAllowed: boolean) => void) =>
        answer(null, isNear(headers)),
      destroyUpgrade: false, // otherwise the relay would cut the WebSockets of the sync link
      path: PATH,
      serveClient: false,
    });
    relay.on('connection', (client) => serve(state, client.handshake.query.features ?? '[]', client));
    return () => relay.close();
  },
} satisfies Subject;
