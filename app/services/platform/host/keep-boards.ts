import { largeStore } from '../../../lib/device-storage/large-store.ts';
import { loadPart } from '../../../lib/util/loadPart.ts';
import { oneAtATime } from '../../../lib/util/oneAtATime.ts';
import { forgetStoredBoards, STORED_BOARDS } from '../../current-user/boards.ts';
import type PlatformService from '../index.ts';

/** Stores the user's drawings, because the application ends. The whiteboard shows them again after the next start. */
export async function keepBoards(platform: PlatformService) {
  platform.currentUser.boardData.finish?.();
  await store(platform);
}

/** Resolves with false if there was nothing to store. */
async function store({ currentUser }: PlatformService) {
  const { boardData, isGuest, owner } = currentUser;
  if (!owner || isGuest || !boardData.hasContent) return false;
  const { copyOf } = await loadPart(() => import('../../../lib/whiteboard/boards-copy.ts'));
  const copy = await copyOf(boardData, owner);
  // Large photos take long, and the user may have signed out meanwhile. Then their drawings must not stay on the device.
  if (currentUser.boardData !== boardData) return false;
  await largeStore.write(STORED_BOARDS, copy);
  return true;
}

/**
 * Returns a function that brings the device's copy of the user's drawings up to date. When the user has cleared the
 * boards, it deletes the copy. Call it while the user draws, because nothing tells a page that the battery ends. Call it
 * also when the page was hidden: browsers, phones and tablets may then end it without a question.
 */
export function createBoardsCopy(platform: PlatformService) {
  let isStored = false;
  return oneAtATime(async () => {
    try {
      const isKept = await store(platform);
      if (isStored && !isKept) await forgetStoredBoards();
      isStored = isKept;
    } catch (error) {
      platform.logger.warn('the device has no copy of the drawings', { error });
    }
  });
}
