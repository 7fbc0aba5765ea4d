import type { PackagedAppApi } from '../../../../../../shells/packaged/api.ts';
import type { Capture } from '../../../capture.ts';

/** Before a capture, the host asks the user what to share. */
export const createCapture = ({ capture }: PackagedAppApi): Capture => ({
  findOwnWindow: () => Promise.resolve(null),
  ownWindowId: null,
  listWindows: () => Promise.resolve([]),
  prepare: async () => {
    const chosen = await capture.choose(['screen', 'audio']);
    // Throw the error that a browser throws when the user cancels.
    if (!chosen) throw new DOMException('no stream selected', 'NotAllowedError');
    return { hasSound: chosen.hasSound };
  },
});
