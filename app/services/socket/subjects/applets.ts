import { arrayP, booleanP, objectP, stringP, unknownP, type Validated } from '../../../lib/validation/index.ts';
import type Room from '../index.ts';
import { anyRecordP, fieldsP, maybeP } from '../shapes.ts';
import { message } from '../subject.ts';

const activeAppletP = fieldsP({
  applet_config: maybeP(fieldsP({ enable_screenshot: maybeP(booleanP) })),
  hidden: maybeP(booleanP),
});
type ActiveApplet = Validated<typeof activeAppletP>;

const appletMessageP = objectP({
  message: fieldsP({ message_id: stringP, payload: unknownP, source: stringP, type: stringP }),
});

export interface Events {
  /** With the configuration of the applet that ran before. */
  active_applet: [ActiveApplet['applet_config'] | null];
  applet_message_to_client: [Validated<typeof appletMessageP>];
}

export const state = {
  activeApplet: {
    key: 'activeApplet',
    shape: activeAppletP,
    empty: null,
    changed: (room: Room, before: ActiveApplet | null) => room.trigger('active_applet', before?.applet_config ?? null),
  },
  applets: { key: 'applets', shape: arrayP(anyRecordP), empty: null },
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
  sendAppletMessage: (room: Room, envelope: object) => {
    room.logger.debug('sendAppletMessage', { message: envelope });
    return room.request('applet_message_from_client', { message: envelope });
  },
};

export const messages = {
  applet_message_to_client: message(appletMessageP, (room, record) => {
    room.trigger('applet_message_to_client', record);
  }),
};
