import { startBackend } from '../peers/backend/index.ts';
import type { Room } from '../peers/backend/subjects/rooms/index.ts';
import { startBox, type BoxOptions } from '../peers/box/index.ts';

const BACKEND_PORT = 3000;

/** Takes any other port when this one is in use, and tells the client. */
async function startAnyBackend() {
  const backend = await startBackend({ port: BACKEND_PORT }).catch(() => startBackend());
  process.env.DURU_BACKEND = backend.url;
  return backend;
}

type Backend = Awaited<ReturnType<typeof startBackend>>;

/** Every box listens on the same port, so each needs an address of its own. Another Duru may have taken the first. */
const NETWORKS = Array.from({ length: 9 }, (_, number) => `127.0.${number}`);

const DIFFERENCES: Record<string, BoxOptions> = {
  'Chemistry Lab': { applets: ['test-applet', 'Live Captions'] },
  // Its whiteboard is an applet, which takes the place of the client's own.
  'Room 21': { applets: ['test-applet', 'Live Captions', 'Whiteboard'] },
  // A box that hasn't been updated for a while: it splits its screen only when it is told to.
  'Room 12': { versions: { set_quadrants: [1, 1] } },
};

async function startBoxIn({ alertOf, personOf: people }: Backend, room: Room, network: string) {
  const { id, name, screens } = room;
  const host = `${network}.${id}`;
  const box = await startBox({ alertOf, host, name, people, screens, ...DIFFERENCES[name] });
  room.ip_address = host;
  return box;
}

/** One in each room. Some systems have a single loopback address, which is enough for the first room. */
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

/** A school to sign in to, with rooms whose displays show what is shared. */
export async function startSchool() {
  const backend = await startAnyBackend();
  return { backend, boxes: await startBoxes(backend) };
}
