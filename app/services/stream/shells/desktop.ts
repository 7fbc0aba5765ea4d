import type StreamService from '../index.ts';
import type { ShellSharing } from '../share.ts';
import Desktop from './desktop/desktop.ts';
import { linux } from './desktop/linux.ts';
import { mac } from './desktop/mac.ts';
import { windows } from './desktop/windows.ts';

const SYSTEMS = new Map([
  ['linux', linux],
  ['mac', mac],
  ['windows', windows],
]);

/** Sharing from the desktop application. */
export default function createSharing(stream: StreamService): ShellSharing {
  const { host, platform } = stream.platform;
  const { displays, modules } = host;
  const system = SYSTEMS.get(platform);
  if (!displays || !modules || !system) throw new Error('the desktop application lacks what sharing needs');
  const desktop = new Desktop(stream, modules, displays);
  const { extended, injection, sound } = desktop;

  return {
    start: async (share) => {
      const runs = await system.start(desktop, share);
      if (runs) await injection.follow(share);
      return runs;
    },
    prepare: async (share) => {
      await system.prepare(desktop, share);
      if (share.source.kind === 'screen') await injection.follow(share);
    },
    showSound: () => sound.show(),
    coversWindow: () => extended.coversWindow(),
  };
}
