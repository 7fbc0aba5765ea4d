import type { PackagedAppApi } from '../../../../../../shells/packaged/api.ts';
import type { Capture } from '../../../capture.ts';

/** The application's own list of what can be shared comes before the capture. */
export const createCapture = ({ capture }: PackagedAppApi): Capture => ({
  ownWindowId: null,
  listWindows: () => Promise.resolve([]),
  prepare: async () => {
    const chosen = await capture.choose(['screen', 'audio']);
    // The same as a browser says when its user cancels.
    if (!chosen) throw new DOMException('no stream selected', 'NotAllowedError');
    return chosen.hasSound;
  },
});
