import type { Source } from '../socket/index.ts';

/** What a share shows. A camera without a name is the preferred one. */
export type ShareSource =
  { kind: 'screen' } | { kind: 'window'; id: string } | { kind: 'camera'; camera?: MediaDeviceInfo };

export const WHOLE_SCREEN: ShareSource = { kind: 'screen' };

/** Boxes know only the screen and the camera. A window counts as the screen. */
export const nameForBox = ({ kind }: ShareSource): Source => (kind === 'camera' ? 'camera' : 'screen');

/** Returns the known source if the box means it by `name`, or else what this name stands for. */
export function sourceNamed(name: Source, known?: ShareSource): ShareSource {
  if (known && nameForBox(known) === name) return known;
  return name === 'camera' ? { kind: 'camera' } : WHOLE_SCREEN;
}
