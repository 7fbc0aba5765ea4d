import { acknowledged, type BoxSocket } from './framing.ts';
import type SocketService from './index.ts';
import { logCopy } from './log-copy.ts';
import { allSubjects, state } from './state.ts';

const messages = [{ state }, ...allSubjects.map((subject) => subject.messages ?? {})].flatMap((table) =>
  Object.entries(table),
);

/** Listens for the messages that the box sends without being asked. */
export function listenForMessages(socket: SocketService, boxSocket: BoxSocket, deliver: (handle: () => void) => void) {
  for (const [name, take] of messages) {
    const receive = (record: unknown) => {
      if (name !== 'input') socket.logger.info(`received unsolicited ${JSON.stringify(name)}`, logCopy(record));
      const result = take(socket, record);
      if (!result.success) socket.logger.warn(`${name} type proxy failed`, { error: result.error.display() });
    };
    boxSocket.on(
      name,
      acknowledged((record) => deliver(() => receive(record))),
    );
  }
}
