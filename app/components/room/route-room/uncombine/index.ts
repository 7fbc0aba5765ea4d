import { tracked } from '@glimmer/tracking';
import type { Place } from '../../room-features/index.ts';

/** Splits a combined room into its single rooms again, after the user has confirmed it. */
export default class Uncombine {
  @tracked showUncombineDialog = false;

  constructor(private screen: Place) {}

  get showUncombineRooms() {
    const { currentUser, socket } = this.screen;
    return socket.isRoomCombination && currentUser.canSeeMultipleRooms && currentUser.isPresenter;
  }

  get numRooms() {
    return this.screen.socket.room?.room_ids?.length ?? 0;
  }

  toggleUncombineRooms = () => {
    this.showUncombineDialog = !this.showUncombineDialog;
  };

  handleConfirmUncombineRooms = async () => {
    const { cloud, notifications, router, socket, store, t } = this.screen;
    const id = socket.room?.id;
    if (!id) return;
    const combination = store.push({ data: { type: 'room-combination', id } } as never) as unknown as {
      destroyRecord(): Promise<unknown>;
      unloadRecord(): void;
    };
    try {
      await combination.destroyRecord();
      // Go to the list of rooms, unless the user has already left this room. Disconnect first: while the displays show
      // something of the user's, the client would ask whether to leave a room that no longer exists.
      if (!this.screen.isDestroying) {
        socket.disconnect();
        router.transitionTo('home.rooms');
      }
      notifications.show('check', t('route_room.uncombine_notification'));
    } catch (error) {
      if ((error as Error).message === 'The adapter operation timed out') cloud.timeoutErrorAlert();
      else notifications.showWarning(t('route_room.uncombine_error_notification'));
    } finally {
      combination.unloadRecord();
      this.showUncombineDialog = false;
    }
  };
}
