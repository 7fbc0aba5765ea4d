import { loadPart } from '../../../lib/util/loadPart.ts';
import { oneAtATime } from '../../../lib/util/oneAtATime.ts';
import { forgetStoredBoards } from '../../current-user/boards.ts';
import type PlatformService from '../index.ts';

/** Stores the user's drawings, because the application ends. The whiteboard shows them again after the next start. */
export async function keepBoards(platform: PlatformService) {
  platform.currentUser.boardData.finish?.();
  await store(platform);
}

/** Resolves with false if there is nothing to store. */
async function store({ currentUser }: PlatformService, room?: string) {
  const { boardData, isGuest, owner } = currentUser;
  if (!owner || isGuest || !boardData.hasUnsaved) return false;
  const { storeBoards } = await loadPart(() => import('../../../lib/whiteboard/boards-copy.ts'));
  await storeBoards(boardData, owner, room);
  // The user may have signed out meanwhile. The computer must not keep what the sign-out has deleted.
  if (currentUser.boardData !== boardData) await forgetStoredBoards();
  return true;
}

/**
 * Browsers, phones and tablets may end a hidden page without a question. Returns a function to call when the page was
 * hidden, which stores the user's drawings, and when it is shown again, which deletes the copy. Otherwise, a copy could
 * bring back what the user has cleared since.
 */
export function keepBoardsWhileHidden(platform: PlatformService) {
  let isHidden = false;
  let isStored = false;
  const follow = oneAtATime(async () => {
    const { boardData } = platform.currentUser;
    try {
      if (isHidden) {
        // On phones and tablets, the whiteboard closes now. In browsers, the user may go on with a text.
        if (platform.isPhoneShell) boardData.finish?.();
        isStored = (await store(platform, boardData.room)) || isStored;
      } else if (isStored) {
        await forgetStoredBoards();
        isStored = false;
      }
    } catch (error) {
      platform.logger.warn('the drawings of the hidden page are not stored', { error });
    }
  });
  return (hidden: boolean) => {
    isHidden = hidden;
    void follow();
  };
}
