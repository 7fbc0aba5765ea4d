import type DuruComponent from '../../../lib/bases/duru-component.ts';
import type Room from '../../../models/room.ts';

/**
 * Adds a room to the favourites, or removes it. The star changes only after the backend has stored this. `failure`
 * returns the warning that the user sees if the backend couldn't store it.
 */
export async function toggleFavourite(
  { cache, cloud, logger, notifications }: Pick<DuruComponent, 'cache' | 'cloud' | 'logger' | 'notifications'>,
  room: Room,
  failure: (isFavourite: boolean) => string,
) {
  const { favourite: isFavourite, id } = room;
  if (!id) return;
  try {
    await (isFavourite ? cloud.unfavouriteRoom(id) : cloud.favouriteRoom(id));
    room.confirm({ favourite: !isFavourite });
    cache.persistToStorage({ changed: ['rooms'], reason: 'user toggled favourite room' });
  } catch (error) {
    logger.warn('error while toggling favourite', { error });
    notifications.showWarning(failure(isFavourite));
  }
}
