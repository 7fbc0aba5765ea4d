import type { Display } from './api.ts';
import type { Pipe } from './pipe.ts';
import { scriptedDisplays } from './system.ts';

/** Lists the computer's displays. */
export async function listDisplays(pipe: Pipe, session: string): Promise<Display[]> {
  const scripted = scriptedDisplays();
  if (scripted) return scripted;
  const { screenInfos } = await pipe.send('Emulation.getScreenInfos', {}, session);
  return screenInfos.map(({ id, left, top, width, height, isPrimary, devicePixelRatio }: any): Display => ({
    id,
    left,
    top,
    width,
    height,
    primary: isPrimary,
    scale: devicePixelRatio,
  }));
}
