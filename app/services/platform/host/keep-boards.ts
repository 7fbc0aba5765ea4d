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
 * Browsers, phones and tablets may end a hidden page without a question. Returns a function to call when the page was
 * hidden, which stores the user's drawings, and when it is shown again, which deletes the copy. If the copy stayed, it
 * could bring back what the user has cleared since.
 */
export function keepBoardsWhileHidden(platform: PlatformService) {
  let isHidden = false;
  let isStored = false;
  const follow = oneAtATime(async () => {
    try {
      const isKept = isHidden && (await store(platform));
      // The page may be hidden again by now: a quick user clears the boards while their last copy is still being written.
      if (isStored && !isKept) await forgetStoredBoards();
      isStored = isKept;
    } catch (error) {
      platform.logger.warn('the drawings of the hidden page are not stored', { error });
    }
  });
  return (hidden: boolean) => {
    isHidden = hidden;
    void follow();
  };
}
