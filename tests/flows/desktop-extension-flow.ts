/*
 * Plays the part of the browser's extension against the running desktop application, over a
 * WebSocket on a local port. One connection gathers the messages in a single list, and the test
 * reads that list as the latest state and as the answers to commands. The steps build on each
 * other: the first state belongs to a client outside any room, the commands follow once a room
 * makes sharing possible, and connections with other origins come last.
 */
import { once } from 'node:events';
import { WebSocket } from 'ws';
import { enterRoom, expect, test } from './desktop.ts';

const ORIGIN = 'chrome-extension://abcdefghijklmnopabcdefghijklmnop';

/** Connects to the application as the browser's extension does. `heard` holds all messages from the application. */
async function connect(port: string, origin?: string) {
  const socket = new WebSocket(`ws://127.0.0.1:${port}/extension`, { origin });
  const heard: Record<string, unknown>[] = [];
  // This listener is attached before the wait for `open`, because a state that arrives right after
  // the handshake would otherwise be lost.
  socket.on('message', (data: Buffer) => heard.push(JSON.parse(data.toString())));
  await once(socket, 'open');
  return {
    heard,
    say: (message: object | string) => socket.send(typeof message === 'string' ? message : JSON.stringify(message)),
    close: () => socket.terminate(),
  };
}

test('the browser’s extension hears what is possible, shares and stops; no web page can', async ({ box, desktop }) => {
  const port = String(20_000 + Math.floor(Math.random() * 10_000));
  const page = await desktop.start({ env: { DURU_EXTENSION_PORT: port }, config: { extensionOrigins: [ORIGIN] } });

  let extension: Awaited<ReturnType<typeof connect>> | undefined;
  // The application may not listen on its port yet, so a refused connection is tried again.
  await expect(async () => (extension = await connect(port, ORIGIN))).toPass();
  if (!extension) throw new Error('The extension is not connected.');
  const { heard, say } = extension;
  // The answer to a command may come before or after the state that it leads to.
  const state = () => heard.findLast(({ command }) => command === 'state')?.state;
  const nothing = { canLink: false, canMessage: false, canShare: false, canStop: false, canVideo: false };
  await expect
    .poll(() => heard[0])
    .toEqual({
      command: 'state',
      state: { ...nothing, authenticated: false, connected: false, hasMessage: false, roomName: '' },
      version: 1,
    });

  await enterRoom(page);
  // Users can send messages in this room. The client then doesn't offer to share links, because a message can contain
  // them.
  const possible = { authenticated: true, canLink: false, canMessage: true, canShare: true, canVideo: true };
  await expect
    .poll(state)
    .toEqual({ ...possible, canStop: false, connected: true, hasMessage: true, roomName: 'Chemistry Lab' });

  const answers = () => heard.filter(({ command }) => command !== 'state');
  // Of these five messages, the first two get no answer: one can't be parsed, the other has its
  // version as a string. The other three are refused by name. `constructor` is a property that
  // plain objects inherit, so a careless lookup of commands would find it. `link` fails while
  // `canLink` is false.
  say('no JSON');
  say({ version: '1', command: 'share' });
  say({ version: 1, command: 'constructor' });
  say({ version: 1, command: 'play', urls: 'everything' });
  say({ version: 1, command: 'link', url: 'https://duru.example' });
  await expect.poll(answers).toEqual([
    { version: 1, command: 'constructor', success: false },
    { version: 1, command: 'play', success: false },
    { version: 1, command: 'link', success: false },
  ]);

  say({ version: 1, command: 'share' });
  await expect.poll(() => box.room.displays.some(({ data }) => data.ready)).toBe(true);
  await expect.poll(() => answers().at(-1)).toEqual({ version: 1, command: 'share', success: true });
  await expect.poll(state).toMatchObject({ canStop: true });
  say({ version: 1, command: 'stop' });
  await expect.poll(() => box.room.displays).toEqual([]);
  await expect.poll(state).toMatchObject({ canStop: false });

  const states = heard.flatMap(({ state }) => (state ? [JSON.stringify(state)] : []));
  // Each state is compared with the one before it, so the application may not send the same state
  // twice in a row. The first is compared with undefined and never matches.
  expect(states.filter((state, index) => state === states[index - 1])).toEqual([]);

  for (const stranger of [undefined, 'https://duru.example', 'chrome-extension://pppppppppppppppppppppppppppppppp']) {
    // `ws` emits an error when the handshake is answered with 400 instead of an upgrade, and
    // `once` turns it into a rejection. Undefined stands for a client without an Origin header.
    await expect(connect(port, stranger), stranger).rejects.toThrow('400');
  }
});
