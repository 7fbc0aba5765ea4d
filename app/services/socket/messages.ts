import { acknowledged, type BoxSocket } from './framing.ts';
import type Room from './index.ts';
import { logCopy } from './log-copy.ts';
import { allSubjects, state } from './state.ts';

const messages = [{ state }, ...allSubjects.map((subject) => subject.messages ?? {})].flatMap((table) =>
  Object.entries(table),
);

/** Listens for everything that the box sends without being asked. */
export function listenForMessages(room: Room, socket: BoxSocket, deliver: (handle: () => void) => void) {
  for (const [name, take] of messages) {
    const receive = (record: unknown) => {
      if (name !== 'input') room.logger.info(`received unsolicited ${JSON.stringify(name)}`, logCopy(record));
      const result = take(room, record);
      if (!result.success) room.logger.warn(`${name} type proxy failed`, { error: result.error.display() });
    };
    socket.on(
      name,
      acknowledged((record) => deliver(() => receive(record))),
    );
  }
}
