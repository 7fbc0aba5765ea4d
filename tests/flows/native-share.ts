import type { Backend } from '../../peers/backend/index.ts';
import { VIDEO_CONFIG } from '../../peers/backend/subjects/organisations/video-config.ts';
import type { Box } from '../../peers/box/index.ts';
import { expect } from './client.ts';

/** Makes this the default method for shares on these systems, in all schools. */
export function chooseMethod({ state }: Backend, method: 'native' | 'airplay', ...systems: string[]) {
  const chosen = systems.map((system) => [`${system}_native_streaming`, { default: method, force_default: false }]);
  for (const organisation of state.data.organisations) {
    Object.assign(organisation, { video_config: { ...VIDEO_CONFIG, ...Object.fromEntries(chosen) } });
  }
}

/** Makes the box believe that it receives a picture, which only a real streamer could send. */
export async function receivePicture({ room }: Box) {
  await expect.poll(() => room.displays.length).toBe(1);
  room.change(room.displays[0]!, { ready: true });
}
