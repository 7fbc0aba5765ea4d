import type { DesktopFace } from '../../../../../../shells/desktop/face.ts';
import { ANY_WINDOW, type Capture } from '../../../capture.ts';

export function createCapture({ capture }: DesktopFace): Capture {
  const own: Capture = {
    ownWindowId: null,
    findOwnWindow: async () => (own.ownWindowId = await capture.own()),
    listWindows: async () => {
      const [windows] = await Promise.all([capture.windows(), own.findOwnWindow()]);
      return windows.map(({ id, icon, title }) => ({ id, name: title, thumbnailUrl: icon }));
    },
    prepare: async (windowId) => {
      await capture.choose(windowId === ANY_WINDOW ? null : windowId);
      return windowId === null;
    },
  };
  return own;
}
