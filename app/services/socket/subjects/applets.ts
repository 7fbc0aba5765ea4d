import { booleanP, fieldsP, objectP, stringP, textP, type Validated, wordsP } from '../../../lib/validation/index.ts';
import { baseAppletMessageP, type AppletMessage } from '../../applet/envelope.ts';
import type SocketService from '../index.ts';
import { logCopy } from '../log-copy.ts';
import { tolerantListP, maybeP } from '../../../lib/validation/tolerant.ts';
import { message } from '../subject.ts';

/** Each switch turns on one ability of an applet. A missing switch counts as off. */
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
  display_name: maybeP(wordsP()),
  id: textP,
  name: stringP,
  ...switches,
});
export type Applet = Validated<typeof appletP>;

const activeAppletP = fieldsP({ applet_config: maybeP(appletP), hidden: maybeP(booleanP) });
type ActiveApplet = Validated<typeof activeAppletP>;

const appletMessageP = objectP({ message: baseAppletMessageP });

export interface Events {
  /**
   * Raised when the box has reported which applet runs. Listeners get the configuration of the applet that ran before.
   */
  active_applet: [Applet | null];
  applet_message_to_client: [Validated<typeof appletMessageP>];
}

export const state = {
  activeApplet: {
    key: 'activeApplet',
    shape: activeAppletP,
    empty: null,
    keeps: true,
    changed: (socket: SocketService, before: ActiveApplet | null) =>
      socket.trigger('active_applet', before?.applet_config ?? null),
  },
  applets: { key: 'applets', shape: tolerantListP(appletP), empty: null },
  enableApplets: { key: 'enable_applets', shape: booleanP, empty: null },
};

export const roomLeft = (socket: SocketService) => void (socket.activeApplet = null);

export const methods = {
  startApplet: (socket: SocketService, applet_id: string, custom_params?: object) => {
    const customParams = custom_params ? JSON.stringify(custom_params) : 'none';
    socket.logger.debug('startApplet', { appletId: applet_id, customParams });
    return socket.request('applet_start', { applet_id, custom_params });
  },
  stopApplet: (socket: SocketService) => {
    const { applet, cloud, currentUser } = socket;
    socket.logger.debug('stopApplet');
    if (applet.isWhiteboardRunning) {
      const mode = applet.appletCustomParams ?? 'whiteboard';
      void cloud.sendEvent('whiteboard_stop', { is_presenter: currentUser.isPresenter, mode });
    }
    return socket.request('applet_stop');
  },
  sendAppletMessage: (socket: SocketService, envelope: AppletMessage) => {
    socket.logger.debug('sendAppletMessage', { message: logCopy(envelope) });
    return socket.request('applet_message_from_client', { message: envelope });
  },
};

export const messages = {
  applet_message_to_client: message(appletMessageP, (socket, record) => {
    socket.trigger('applet_message_to_client', record);
  }),
};
