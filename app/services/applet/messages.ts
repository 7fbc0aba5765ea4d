import {
  arrayP,
  booleanP,
  fieldsP,
  labelP,
  numberP,
  objectP,
  optionalP,
  orP,
  ParseError,
  recordP,
  stringP,
  strLiteralP,
  unknownP,
  type Validated,
  type Validator,
} from '../../lib/validation/index.ts';
import { baseAppletMessageP, sourceP, type AppletMessage } from './envelope.ts';
import {
  accessModeP,
  badgeP,
  behaviourP,
  clientPrivacyModeStatePayloadP,
  clientViewModeP,
  cloudExportDestinationP,
  cloudExportResponseP,
  controlStatusPayloadP,
  displayStatePayloadP,
  displayStatusP,
  modeP,
  platformInfoP,
  roomDeviceP,
  screenShareRequestPayloadP,
  timerPositionP,
  timerStatusPayloadP,
  userRolesP,
} from './shapes.ts';

/**
 * The messages between an applet's page, the client and the box. The answer to a message is a part of its
 * acknowledgement.
 */

const device = { device_id: stringP };
const maybeDevice = { device_id: optionalP(stringP) };
const event = fieldsP({ data: recordP(unknownP), name: stringP });
const captions = fieldsP({ captions: arrayP(stringP) });
const visible = fieldsP({ visible: booleanP });
const behaviour = fieldsP({ behaviour: behaviourP });
const status = fieldsP({ status: displayStatusP });

/** The requests that a page may send to the client. */
export const REQUESTS = {
  'download-image': fieldsP({ dataUrl: stringP }),
  'export-to-cloud': fieldsP({ dataUrl: stringP, destination: cloudExportDestinationP }),
  'get-client-ip': unknownP,
  'get-client-token': unknownP,
  'get-platform-info': unknownP,
  'get-user-name': unknownP,
  'get-client-room-access-mode': unknownP,
  'get-room-student-lock': unknownP,
  'get-client-signage-lock': unknownP,
  'get-client-applet-visibility': unknownP,
  'get-client-storage': fieldsP({ byUser: optionalP(booleanP), key: stringP }),
  'set-client-storage': fieldsP({ byUser: optionalP(booleanP), key: stringP, value: unknownP }),
  'set-client-captions': captions,
  'send-client-event': event,
  'set-client-can-leave-room': fieldsP({ canLeaveRoom: booleanP }),
  'set-client-view-mode': fieldsP({ mode: clientViewModeP }),
  'navigate-home': unknownP,
  'stop-applet': unknownP,
  'open-in-browser': fieldsP({ url: stringP }),
  'toggle-client-timer-controls': unknownP,
  'get-client-timer-status': unknownP,
  'start-timer': unknownP,
  'pause-timer': unknownP,
  'stop-timer': unknownP,
  'show-timer': unknownP,
  'hide-timer': unknownP,
  'adjust-timer': fieldsP({ ms: numberP }),
  'set-timer-position': fieldsP({ position: timerPositionP }),
  'get-display-state': unknownP,
  'start-screen-share': fieldsP({
    hidden: optionalP(booleanP),
    mute: optionalP(booleanP),
    screens: optionalP(arrayP(numberP)),
    source: optionalP(orP(strLiteralP('screen'), strLiteralP('camera'))),
  }),
  'stop-screen-share': fieldsP(maybeDevice),
  'pause-screen-share': fieldsP(maybeDevice),
  'resume-screen-share': fieldsP(maybeDevice),
  'stop-play-content': fieldsP({ display_id: optionalP(stringP) }),
  'get-control-status': unknownP,
  'request-control': unknownP,
  'cancel-control': fieldsP(maybeDevice),
  'grant-control': fieldsP(device),
  'revoke-control': unknownP,
  'share-screen': fieldsP(device),
  'get-room-devices': unknownP,
};

/** The messages that a page may send to the box. The client passes them on. */
const TO_BOX = {
  applet: unknownP,
  'copy-image-to-clipboard': fieldsP({ dataUrl: stringP }),
  ready: unknownP,
  'get-box-token': unknownP,
  'get-user-roles': unknownP,
  'get-box-applet-visibility': unknownP,
  'set-box-applet-visibility': fieldsP({ ...maybeDevice, visible: booleanP }),
  'get-box-room-code-visibility': unknownP,
  'get-box-update-display-behaviour': unknownP,
  'set-box-update-display-behaviour': behaviour,
  'get-box-video-announcement-active': unknownP,
  'set-client-applet-visibility': visible,
  'get-client-privacy-mode': unknownP,
  'set-client-privacy-mode': fieldsP({ ...maybeDevice, privacy_mode: booleanP }),
  'set-display-state': displayStatePayloadP,
  'get-display-status': unknownP,
  'set-display-status': status,
  'get-duru-interactive': unknownP,
  'send-box-event': event,
  'set-badge': fieldsP({ badge: optionalP(badgeP) }),
  'set-box-captions': captions,
  'set-box-captions-settings': fieldsP({ textScale: optionalP(numberP) }),
  'screen-share-response': fieldsP({ handled: booleanP }),
};

const accessMode = fieldsP({ accessMode: accessModeP });
const studentLock = fieldsP({ studentLock: booleanP });
const signageLock = fieldsP({ signageLock: booleanP });
const active = fieldsP({ active: booleanP });
const enabled = fieldsP({ enabled: booleanP });

/** The messages that an applet's page gets from the client or the box. */
const TO_PAGE = {
  applet: unknownP,
  'screen-share-request': screenShareRequestPayloadP,
  'display-state-changed': displayStatePayloadP,
  'get-display-state-response': displayStatePayloadP,
  'control-status-changed': controlStatusPayloadP,
  'get-control-status-response': controlStatusPayloadP,
  'client-room-access-mode-changed': accessMode,
  'get-client-room-access-mode-response': accessMode,
  'room-student-lock-changed': studentLock,
  'get-room-student-lock-response': studentLock,
  'client-signage-lock-changed': signageLock,
  'get-client-signage-lock-response': signageLock,
  'client-applet-visibility-changed': visible,
  'get-client-applet-visibility-response': visible,
  'client-view-mode-changed': fieldsP({ mode: clientViewModeP }),
  'timer-status-changed': timerStatusPayloadP,
  'get-user-name-response': fieldsP({ user_name: stringP }),
  'get-client-ip-response': fieldsP({ client_ip: stringP }),
  'get-client-token-response': fieldsP({ token: optionalP(stringP) }),
  'get-client-storage-response': fieldsP({ value: unknownP }),
  'get-platform-info-response': platformInfoP,
  'get-room-devices-response': fieldsP({ devices: arrayP(roomDeviceP) }),
  'export-to-cloud-response': cloudExportResponseP,
  'ready-response': fieldsP({
    custom_params: optionalP(recordP(unknownP)),
    features: arrayP(stringP),
    mode: modeP,
  }),
  'custom-params-changed': fieldsP({ custom_params: recordP(unknownP) }),
  'get-box-token-response': fieldsP({ token: stringP }),
  'get-user-roles-response': userRolesP,
  'box-applet-visibility-changed': visible,
  'get-box-applet-visibility-response': visible,
  'box-room-code-visibility-changed': visible,
  'get-box-room-code-visibility-response': visible,
  'box-update-display-behaviour-changed': behaviour,
  'get-box-update-display-behaviour-response': behaviour,
  'box-video-announcement-active-changed': active,
  'get-box-video-announcement-active-response': active,
  'client-privacy-mode-changed': clientPrivacyModeStatePayloadP,
  'get-client-privacy-mode-response': clientPrivacyModeStatePayloadP,
  'display-status-changed': status,
  'get-display-status-response': status,
  'duru-interactive-changed': enabled,
  'get-duru-interactive-response': enabled,
};

type Forms = Record<string, Validator<unknown>>;
type PayloadIn<Table extends Forms, Type extends keyof Table> = Validated<Table[Type]>;

export type RequestType = keyof typeof REQUESTS;
export type RequestPayload<Type extends RequestType> = PayloadIn<typeof REQUESTS, Type>;
export type PageMessageType = keyof typeof TO_PAGE;
export type PagePayload<Type extends PageMessageType> = PayloadIn<typeof TO_PAGE, Type>;

/**
 * Checks a message only against the form that belongs to its type. Trying all forms would take too long for a page that
 * sends a lot.
 */
function messageP(label: string, table: Forms): Validator<AppletMessage> {
  const forms = new Map(
    Object.entries(table).map(([type, payload]) => [type, labelP(`${label}[type=${type}]`, objectP({ payload }))]),
  );
  return labelP(label, (input) => {
    const envelope = baseAppletMessageP(input);
    if (!envelope.success) return envelope;
    const { type } = envelope.value;
    const form = forms.get(type);
    if (!form) return { success: false, error: ParseError.simpleError(type, 'a known type').prefix('type') };
    const result = form(input);
    return result.success ? { success: true, value: input as AppletMessage } : result;
  });
}

export const appletMessageOutP = messageP('appletMessageOutP', { ...REQUESTS, ...TO_BOX });
const appletMessageInP = messageP('appletMessageInP', TO_PAGE);

const fromClientOrBoxP = orP(strLiteralP('duru-box'), strLiteralP('duru-client'));

/** The box's acknowledgement of a message from the page. The client passes it on to the page. */
export const boxAckP = labelP(
  'appletMessageAckP',
  objectP({
    for_message_id: stringP,
    response: optionalP(appletMessageInP),
    source: fromClientOrBoxP,
    success: booleanP,
  }),
);

/** The page's acknowledgement of a message from the client. */
export const pageAckP = labelP(
  'appletMessageAckP',
  objectP({
    for_message_id: stringP,
    response: optionalP(baseAppletMessageP),
    source: sourceP,
    success: booleanP,
  }),
);
export type Ack = Validated<typeof pageAckP>;
