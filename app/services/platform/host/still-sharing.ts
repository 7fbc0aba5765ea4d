import type PlatformService from '../index.ts';

/** Returns the notice for a user who has closed the window during a share. Returns null if nothing is shared. */
export function sharingNotice({ intl, socket }: PlatformService) {
  if (socket.isSharingCamera) return { icon: 'share-camera', text: intl.t('route_room_main.still_sharing_message') };
  if (socket.isSharingScreen) {
    return { icon: 'screen-share', text: intl.t('service_platform.still_sharing_notification') };
  }
  return null;
}
