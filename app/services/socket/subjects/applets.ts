import { booleanP, objectP, stringP, type Validated } from '../../../lib/validation/index.ts';
import { baseAppletMessageP, type AppletMessage } from '../../applet/envelope.ts';
import type Room from '../index.ts';
import { logCopy } from '../log-copy.ts';
import { fieldsP, listP, maybeP, textP } from '../shapes.ts';
import { message } from '../subject.ts';

/** Each opens something to the applet's page. Off when it is missing. */
const switches = {
  enable_client_can_leave_room: maybeP(booleanP),
  enable_client_captions: maybeP(booleanP),
  enable_client_events: maybeP(booleanP),
  enable_client_ip_discovery: maybeP(booleanP),
  enable_client_room_access_mode: maybeP(booleanP),
  enable_client_signage_lock: maybeP(booleanP),
  enable_client_storage: maybeP(booleanP),
  enable_client_token: maybeP(booleanP),
  enable_client_user_name: maybeP(booleanP),
  enable_client_view_mode: maybeP(booleanP),
  enable_cloud_exports: maybeP(booleanP),
  enable_downloads: maybeP(booleanP),
  enable_downloads_images: maybeP(booleanP),
  enable_get_room_student_lock: maybeP(booleanP),
  enable_microphone: maybeP(booleanP),
  enable_open_in_browser: maybeP(booleanP),
  enable_platform_info: maybeP(booleanP),
  enable_play_content_control: maybeP(booleanP),
  enable_screen_share_control: maybeP(booleanP),
  enable_screen_share_intercept: maybeP(booleanP),
  enable_screenshot: maybeP(booleanP),
  enable_student_control: maybeP(booleanP),
  enable_user_roles_listing: maybeP(booleanP),
};
export type AppletSwitch = keyof typeof switches;

const appletP = fieldsP({
  client_url: maybeP(stringP),
  display_name: maybeP(textP),
  id: textP,
  name: stringP,
  ...switches,
});
export type Applet = Validated<typeof appletP>;

const activeAppletP = fieldsP({ applet_config: maybeP(appletP), hidden: maybeP(booleanP) });
type ActiveApplet = Validated<typeof activeAppletP>;

const appletMessageP = objectP({ message: baseAppletMessageP });

export interface Events {
  /** With the configuration of the applet that ran before. */
  active_applet: [Applet | null];
  applet_message_to_client: [Validated<typeof appletMessageP>];
}

export const state = {
  activeApplet: {
    key: 'activeApplet',
    shape: activeAppletP,
    empty: null,
    changed: (room: Room, before: ActiveApplet | null) => room.trigger('active_applet', before?.applet_config ?? null),
  },
  applets: { key: 'applets', shape: listP(appletP), empty: null },
  enableApplets: { key: 'enable_applets', shape: booleanP, empty: null },
};

export const methods = {
  startApplet: (room: Room, applet_id: string, custom_params?: object) => {
    const customParams = custom_params ? JSON.stringify(custom_params) : 'none';
    room.logger.debug('startApplet', { appletId: applet_id, customParams });
    return room.request('applet_start', { applet_id, custom_params });
  },
  stopApplet: (room: Room) => {
    const { applet, cloud, currentUser } = room;
    room.logger.debug('stopApplet');
    if (applet.isWhiteboardRunning) {
      const mode = applet.appletCustomParams ?? 'whiteboard';
      void cloud.sendEvent('whiteboard_stop', { is_presenter: currentUser.isPresenter, mode });
    }
    return room.request('applet_stop');
  },
  sendAppletMessage: (room: Room, envelope: AppletMessage) => {
    room.logger.debug('sendAppletMessage', { message: logCopy(envelope) });
    return room.request('applet_message_from_client', { message: envelope });
  },
};

export const messages = {
  applet_message_to_client: message(appletMessageP, (room, record) => {
    room.trigger('applet_message_to_client', record);
  }),
};
