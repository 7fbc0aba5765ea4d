import { loadPart } from '../../../lib/util/loadPart.ts';
import type PlatformService from '../index.ts';

/** Stores the user's drawings, because the application ends. The whiteboard shows them again after the next start. */
export async function keepBoards({ currentUser: { boardData, isGuest, owner } }: PlatformService) {
  boardData.finish?.();
  if (!owner || isGuest || !boardData.hasUnsaved) return;
  const { storeBoards } = await loadPart(() => import('../../../lib/whiteboard/boards-copy.ts'));
  await storeBoards(boardData, owner);
}
