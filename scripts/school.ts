import { startBackend } from '../peers/backend/index.ts';
import type { Room } from '../peers/backend/subjects/rooms/index.ts';
import { startBox, type BoxOptions } from '../peers/box/index.ts';

const BACKEND_PORT = 3000;

/** Starts the backend, on any free port if the usual one is in use. `DURU_BACKEND` tells the client its address. */
async function startAnyBackend() {
  const backend = await startBackend({ port: BACKEND_PORT }).catch(() => startBackend());
  process.env.DURU_BACKEND = backend.url;
  return backend;
}

type Backend = Awaited<ReturnType<typeof startBackend>>;

/**
 * The beginnings of the boxes' addresses. All boxes listen on the same port, so each needs its own address. Another
 * running Duru may already use the first network.
 */
const NETWORKS = Array.from({ length: 9 }, (_, number) => `127.0.${number}`);

const DIFFERENCES: Record<string, BoxOptions> = {
  'Chemistry Lab': { applets: ['test-applet', 'Live Captions'] },
  // This room's whiteboard is an applet, which takes the place of the client's own.
  'Room 21': { applets: ['test-applet', 'Live Captions', 'Whiteboard'] },
  // This room has an old box, which splits its screen only when it is told to.
  'Room 12': { versions: { set_quadrants: [1, 1] } },
};

async function startBoxIn({ alertOf, personOf: people }: Backend, room: Room, network: string) {
  const { id, name, screens } = room;
  const host = `${network}.${id}`;
  const box = await startBox({ alertOf, host, name, people, screens, ...DIFFERENCES[name] });
  room.ip_address = host;
  return box;
}

/**
 * Starts a box in each room that is online. Some systems have only one loopback address, which is enough for the first
 * room.
 */
async function startBoxes(backend: Backend) {
  const [first, ...others] = backend.state.data.rooms.filter((room) => room.is_online);
  for (const network of first ? NETWORKS : []) {
    const box = first && (await startBoxIn(backend, first, network).catch(() => undefined));
    if (!box) continue;
    const results = await Promise.allSettled(others.map((room) => startBoxIn(backend, room, network)));
    return [box, ...results.flatMap((result) => (result.status === 'fulfilled' ? [result.value] : []))];
  }
  console.error("\nNo room's box can start: something else holds its port. Is Duru running already?\n");
  process.exit(1);
}

/** Starts a school to sign in to, with rooms whose displays show what is shared. */
export async function startSchool() {
  const backend = await startAnyBackend();
  return { backend, boxes: await startBoxes(backend) };
}
