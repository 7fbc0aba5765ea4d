import { registerDestructor } from '@ember/destroyable';
import { action } from '@ember/object';
import { cancel, later, type Timer } from '@ember/runloop';
import { tracked } from '@glimmer/tracking';
import { TimeoutError } from '@warp-drive/legacy/adapter/error';
import type DuruComponent from '../../../lib/bases/duru-component.ts';
import type RoomCombination from '../../../models/room-combination.ts';
import type Room from '../../../models/room.ts';
import { NOTHING, roomIsCombinable, roomsAreCombinable, roomsOf, type Selection } from './combinable.ts';

/** The client waits this long before it enters a new combined room, because the room's boxes restart. */
const JOIN_AFTER_MS = 2000;

type List = Pick<
  DuruComponent,
  'cache' | 'cloud' | 'currentUser' | 'isDestroying' | 'logger' | 'notifications' | 'router' | 'socket' | 'store' | 't'
>;

interface Refusal {
  errors?: { detail?: string }[];
}

/** Lets the user choose rooms of the list and combine them into one. */
export default class Combining {
  @tracked isCombining = false;
  /**
   * The rooms that the user has chosen one by one, to combine them. A range of rooms, chosen by a click with Shift, is
   * in `selection` until the next click on a single room.
   */
  @tracked roomsCombining: Room[] = [];
  @tracked selection: Selection = NOTHING;
  @tracked showCombineDialog = false;

  #joining?: Timer;

  constructor(private readonly list: List) {
    registerDestructor(list, () => cancel(this.#joining));
  }

  get enableRoomCombinations() {
    const { canSeeMultipleRooms, enableRoomCombinations, isPresenter } = this.list.currentUser;
    return isPresenter && canSeeMultipleRooms && enableRoomCombinations;
  }

  get roomsCombiningAndSelectionRange() {
    const picked = this.roomsCombining;
    const range = roomsOf(this.selection).filter((room) => this.roomIsCombinable(room) && !picked.includes(room));
    return [...picked, ...range];
  }

  get numBoxesCombining() {
    return this.roomsCombiningAndSelectionRange.reduce((count, { screenCount }) => count + screenCount, 0);
  }

  get hasTooManyBoxes() {
    return this.numBoxesCombining > this.list.currentUser.combinedRoomBoxLimit;
  }

  get disableCombineRoomsConfirm() {
    return this.roomsCombiningAndSelectionRange.length < 2 || this.hasTooManyBoxes;
  }

  getCombineMessage(inLocation: boolean) {
    const { currentUser, t } = this.list;
    if (!this.isCombining) return '';
    if (this.hasTooManyBoxes) {
      const { combinedRoomBoxLimit } = currentUser;
      return t('route_rooms.combine_message_too_many_displays_icu', { combinedRoomBoxLimit });
    }
    return inLocation
      ? t('route_rooms.select_two_minimum_in_location_message')
      : t('route_rooms.select_two_minimum_message');
  }

  roomIsCombinable = (room: Room) => roomIsCombinable(room, this.list.cache.roomGroups.length > 0);

  addRoomToCombining(room: Room) {
    if (!this.roomIsCombinable(room) || this.roomsCombining.includes(room)) return;
    this.roomsCombining = [...this.roomsCombining, room];
  }

  toggleCombineForRoom(room: Room) {
    if (!this.roomsCombining.includes(room)) this.addRoomToCombining(room);
    else this.roomsCombining = this.roomsCombining.filter((other) => other !== room);
  }

  /**
   * Handles a click with Shift: selects the range from the selected room to the clicked one. If a range was selected,
   * it keeps its beginning. Returns false if nothing was selected, or if the two rooms are in different groups.
   */
  selectRange(collection: Room[], endpoint: Room) {
    const { selection } = this;
    if (selection.type === 'none') return false;
    const anchor = selection.type === 'range' ? selection.anchor : selection.selected;
    // From the selected room to itself, there is nothing to combine.
    if (endpoint === anchor && !this.isCombining) return true;
    if (endpoint !== anchor && !roomsAreCombinable(anchor, endpoint)) return false;
    this.selection = { type: 'range', anchor, collection, endpoint };
    if (!this.isCombining) this.toggleCombining();
    return true;
  }

  /**
   * Adds a room to the rooms that will be combined, or removes it. If a range is selected, its rooms are first added
   * one by one, so that the user can remove one of them.
   */
  pick(room: Room) {
    if (this.selection.type === 'range') this.roomsCombining = this.roomsCombiningAndSelectionRange;
    this.selection = { type: 'single', selected: room };
    this.toggleCombineForRoom(room);
  }

  /**
   * Handles a click with Control or Command: begins to combine the selected room with the clicked one. Returns false if
   * no single room was selected, or if these two rooms can't be combined.
   */
  pickBeside(room: Room) {
    const { selection } = this;
    if (selection.type !== 'single' || !roomsAreCombinable(selection.selected, room)) return false;
    if (!this.roomIsCombinable(selection.selected) || !this.roomIsCombinable(room)) return false;
    this.toggleCombining();
    this.pick(room);
    return true;
  }

  @action
  toggleCombining() {
    this.isCombining = !this.isCombining;
    if (!this.isCombining) this.forget();
    else if (this.selection.type === 'single') this.toggleCombineForRoom(this.selection.selected);
  }

  @action
  toggleCombineDialog() {
    this.showCombineDialog = !this.showCombineDialog;
  }

  end() {
    this.isCombining = false;
    this.forget();
  }

  @action
  async handleCombineConfirm(name: string) {
    const { cloud, logger, notifications, socket, store } = this.list;
    const combination = store.createRecord<RoomCombination>('room-combination', {
      name: name.trim(),
      room_ids: this.roomsCombiningAndSelectionRange,
    } as never);
    try {
      const { id } = await combination.save();
      if (!id) throw new Error('the backend gave the combination no id');
      this.end();
      socket.setGracefulRoomId(id);
      this.joinLater(id);
    } catch (error) {
      logger.warn('error while combining rooms', { error });
      if (error instanceof TimeoutError) cloud.timeoutErrorAlert();
      else notifications.showWarning(this.describe(error as Refusal));
    }
    combination.unloadRecord();
    this.showCombineDialog = false;
  }

  private forget() {
    this.roomsCombining = [];
    this.selection = NOTHING;
  }

  private joinLater(id: string) {
    const { router } = this.list;
    if (!this.list.isDestroying) this.#joining = later(() => router.transitionTo('home.rooms.room', id), JOIN_AFTER_MS);
  }

  private describe({ errors = [] }: Refusal) {
    const { t } = this.list;
    const error = errors[0]?.detail;
    return error ? t('route_rooms.combine_error_icu', { error }) : t('route_rooms.combine_error_generic');
  }
}
