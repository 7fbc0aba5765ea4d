import { associateDestroyableChild } from '@ember/destroyable';
import { task, timeout } from 'ember-concurrency';
import type { TextKey } from '../../../lib/texts.ts';
import { storePlaylist } from '../../../models/video-playlist.ts';
import { findControl, LIST, ROOM, ROOM_INDEX, SETTLE_MS, type Wish } from './steps.ts';
import type Steps from './steps.ts';

const JOIN_AFTER_MS = 1000;
/** After the client has filled in a field, the screen gets this time to react. */
const TYPED_MS = 100;

const PLAY: Wish = {
  name: 'play video',
  icon: 'play-video',
  routes: [ROOM_INDEX, `${ROOM}.direct-video`],
  reconnecting: 'service_platform.reconnecting_video_notification',
  noRoom: 'service_platform.no_room_video_error_notification',
};
const SHARE_LINK: Wish = {
  name: 'share link',
  icon: 'link',
  routes: [ROOM_INDEX, `${ROOM}.share-link`],
  reconnecting: 'service_platform.reconnecting_share_link_notification',
  noRoom: 'service_platform.no_room_share_link_error_notification',
};
const SHARE_MESSAGE: Wish = {
  name: 'share message',
  icon: 'message',
  routes: [ROOM_INDEX, `${ROOM}.share-message`],
  reconnecting: 'service_platform.reconnecting_message_notification',
  noRoom: 'service_platform.no_room_message_error_notification',
};
const SHARE_SCREEN: Wish = {
  name: 'share screen',
  icon: 'screen-share',
  routes: [ROOM_INDEX],
  reconnecting: 'service_platform.reconnect_share_screen_notification',
  noRoom: 'service_platform.no_room_share_screen_error_notification',
};

const filled = (urls: string[] | undefined) => (urls ?? []).map((url) => url.trim()).filter(Boolean);

/**
 * Follows links that join a room, do something in the room, or save a playlist. In the room, the client presses the
 * buttons that a user would press.
 */
export default class RoomLinks {
  constructor(private readonly steps: Steps) {
    associateDestroyableChild(steps.platform, this);
  }

  private get platform() {
    return this.steps.platform;
  }

  joinRoom = task({ restartable: true }, async (short: string, notify: boolean) => {
    const { intl, logger, notifications, router, session, socket } = this.platform;
    const tell = (text: TextKey, icon = 'room') => notifications.show(icon, intl.t(text));
    const isOwn = (id: string) => String(session.read('organisation')?.id) === String(id);
    await this.steps.waitForAuthenticatedSession.perform(true);

    const { organisation, room_id } = await this.find.perform(short);

    if (session.isAuthenticated && !isOwn(organisation.id)) {
      logger.info('join room: room is in another organisation');
      await this.steps.leaveOrganisation.perform('join-room', organisation.name ?? '');
    }
    if (!session.isAuthenticated) {
      logger.info('join room: not logged in');
      session.write('organisation', organisation);
      router.transitionTo('index');
      tell('service_platform.room_not_logged_in_error_notification', 'information');
      await this.steps.untilSignedIn.perform();
    }
    if (!isOwn(organisation.id)) {
      logger.info('join room: still in wrong organisation');
      return;
    }
    if (String(socket.room?.id) === String(room_id)) {
      logger.info('join room: already in room');
      if (notify) tell('service_platform.already_in_room_notification');
      return;
    }
    if (notify) tell('service_platform.joining_room_notification');
    if (this.steps.route !== LIST) {
      logger.info('join room: returning to rooms list');
      await this.steps.open.perform('home.rooms');
    }
    await timeout(JOIN_AFTER_MS);
    logger.info('join room: joining room now');
    router.transitionTo(ROOM, room_id);
  });

  private find = task(async (short: string) => {
    const { cache, cloud, logger, session } = this.platform;
    const known = cache.rooms.find((room) => room.short === short);
    const own = session.read('organisation');
    logger.info(known ? 'join room: short matches cached room' : 'join room: short looked up');
    // Ask the backend nothing about a known room: the user would wait in another room until the answer comes.
    if (known && own) return { organisation: own, room_id: known.id ?? '' };
    try {
      const { organisation_id, room_id } = await cloud.lookupShort(short);
      return { ...(await cloud.getOrganisation(organisation_id)), room_id };
    } catch (error) {
      this.steps.refuse('service_platform.invalid_link_error_notification');
      throw error;
    }
  });

  playVideo = task({ restartable: true }, async (urls?: string[]) => {
    const warning = 'service_platform.play_video_error_notification';
    if (filled(urls).length === 0) {
      this.steps.warn('service_platform.no_video_link_error_notification');
      return;
    }
    await this.steps.waitForRoom.perform(PLAY);
    if (!this.platform.currentUser.enableVideoDirect) {
      this.steps.refuse(warning);
      return;
    }
    if (!(await this.openScreen.perform('videoDirectButton', `${ROOM}.direct-video`, warning))) return;
    this.platform.logger.info('play video: trying to play now');
    this.platform.trigger('play_links', urls ?? []);
    await timeout(SETTLE_MS);
    // If the client now asks on which of the room's screens to play the video, show the window to the user.
    if (document.querySelector('[data-duru-link="screenSelectorOverlay"]')) this.platform.show();
  });

  savePlaylist = task({ restartable: true }, async (name: string, urls: string[]) => {
    const { cloud, currentUser, intl, logger, notifications, session, store } = this.platform;
    const paths = filled(urls);
    if (currentUser.isGuest) {
      this.steps.warn('service_platform.guest_save_playlist_error_notification');
      return;
    }
    if (!name.trim() || paths.length === 0) {
      this.steps.warn('service_platform.cant_find_playlist_error_notification');
      return;
    }
    if (!session.isAuthenticated) {
      logger.info('save playlist: not logged in');
      this.platform.show();
      await this.steps.waitForSignIn.perform('service_platform.log_in_save_playlist_error_notification', 'download');
    }
    const client_id = await currentUser.registeredClientId();
    const video_playlist_items = paths.map((path) => ({
      client_id,
      file_hash: null,
      path,
      video_type: 'url',
    }));
    try {
      await storePlaylist({ cloud, store }, name, video_playlist_items);
    } catch (error) {
      this.steps.refuse('service_platform.save_playlist_error_notification');
      logger.warn('save playlist: error while saving', { error });
      throw new Error('save failed', { cause: error });
    }
    notifications.show('check', intl.t('service_platform.saved_playlist_notification'));
  });

  shareLink = task({ restartable: true }, async (url: string) => {
    const warning = 'service_platform.share_link_error_notification';
    if (!url.trim()) {
      this.steps.warn('service_platform.no_link_error_notification');
      return;
    }
    await this.steps.waitForRoom.perform(SHARE_LINK);
    if (!(await this.openScreen.perform('shareLinkButton', `${ROOM}.share-link`, warning))) {
      if (this.platform.features.hasShareLink) return;
      throw new Error('this room shares no links');
    }
    this.platform.logger.info('share link: trying to share now');
    if (!this.steps.type('shareLinkInput', url, HTMLInputElement, warning)) return;
    await timeout(TYPED_MS);
    this.steps.press('shareLinkSendButton', warning);
  });

  shareMessage = task({ restartable: true }, async (text: string) => {
    const warning = 'service_platform.message_error_notification';
    if (!text.trim()) {
      this.steps.warn('service_platform.no_message_error_notification');
      return;
    }
    await this.steps.waitForRoom.perform(SHARE_MESSAGE);
    if (!(await this.openScreen.perform('shareMessageButton', `${ROOM}.share-message`, warning))) return;
    this.platform.logger.info('share message: trying to share now');
    if (!this.steps.press('shareMessageNewButton', warning)) return;
    await timeout(SETTLE_MS);
    if (!this.steps.type('shareMessageTextarea', text, HTMLTextAreaElement, warning)) return;
    await timeout(TYPED_MS);
    if (!this.steps.press('shareMessageSendButton', warning)) return;
    findControl('shareMessageCloseButton', HTMLButtonElement)?.click();
  });

  shareScreen = task({ restartable: true }, async () => {
    const { currentUser, logger, socket } = this.platform;
    const mayDraw = currentUser.isPresenter || socket.isOpen;
    const routes = mayDraw ? [ROOM_INDEX, `${ROOM}.whiteboard`] : [ROOM_INDEX];
    await this.steps.waitForRoom.perform({ ...SHARE_SCREEN, routes });
    logger.info('share screen: trying to share now');
    this.platform.show();
    await timeout(SETTLE_MS);
    this.steps.press('shareButton', 'service_platform.share_screen_error_notification');
  });

  stop = task({ restartable: true }, async () => {
    const { intl, logger, notifications, socket } = this.platform;
    if (!socket.room) return;
    if (!socket.isConnected) {
      this.platform.show();
      logger.info('stop: waiting to reconnect to room');
      notifications.show('display-deny', intl.t('service_platform.reconnect_stop_screen_share_notification'));
    } else if (![ROOM_INDEX, `${ROOM}.stream-toolbar`].includes(this.steps.route ?? '')) {
      await this.steps.open.perform(ROOM_INDEX);
    }
    await this.steps.waitForConnection.perform();
    logger.info('stop: trying to stop now');
    this.platform.show();
    await timeout(SETTLE_MS);
    const button = findControl('stopButton', HTMLButtonElement);
    if (button) button.click();
    else this.steps.press('stopAllButton', 'service_platform.stop_sharing_error_notification');
    await timeout(SETTLE_MS);
  });

  /** Opens a screen of the room by pressing its button. Returns false when the button can't be pressed. */
  private openScreen = task(async (button: string, route: string, warning: TextKey) => {
    if (this.steps.route === route) return true;
    await timeout(SETTLE_MS);
    if (!this.steps.press(button, warning)) return false;
    await this.steps.until.perform(() => this.steps.route === route);
    await timeout(SETTLE_MS);
    return true;
  });
}
