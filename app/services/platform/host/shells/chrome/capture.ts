import type { PackagedAppFace } from '../../../../../../shells/packaged/face.ts';
import type { Capture } from '../../../capture.ts';

/** The application's own list of what can be shared comes before the capture. */
export const createCapture = ({ capture }: PackagedAppFace): Capture => ({
  ownWindowId: null,
  listWindows: () => Promise.resolve([]),
  prepare: async () => {
    const chosen = await capture.choose(['screen', 'audio']);
    // The same as a browser says when its user cancels.
    if (!chosen) throw new DOMException('no stream selected', 'NotAllowedError');
    return chosen.hasSound;
  },
});
