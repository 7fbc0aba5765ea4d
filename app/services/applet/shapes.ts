/*
 * Builds, once at module load, the parsers that describe applet messages. Small parsers for words,
 * enums and flags come first, and the payload parsers combine them through `fieldsP` and `arrayP`.
 * Because these are constants, a part must stand above the shape that uses it. Apart from this
 * order they share no state.
 */
import {
  arrayP,
  booleanP,
  defaultP,
  fieldsP,
  labelP,
  nullableP,
  numberP,
  oneOfP,
  optionalP,
  orP,
  stringP,
  strLiteralP,
} from '../../lib/validation/index.ts';
import { TimerPhase, TimerPosition } from '../../lib/enums/index.ts';

/** The shapes of the data in applet messages. */

const textsP = <const Value extends string>(...values: Value[]) => orP(...values.map((value) => strLiteralP(value)));

/**
 * `textsP` makes one literal parser for each word, and its `const` type parameter infers the words
 * themselves instead of plain `string`.
 */
export const accessModeP = textsP('code', 'normal', 'open');
export const badgeP = labelP('badgeP', fieldsP({ color: stringP, icon: stringP }));
export const behaviourP = textsP('hide', 'stay');
export const cloudExportDestinationP = labelP(
  'cloudExportDestinationP',
  textsP('google-drive', 'one-drive', 'one-note'),
);
export const displayStatusP = labelP('displayStatusP', textsP('applet', 'sharing', 'signage', 'splash'));
export const modeP = labelP('modeP', textsP('control', 'signage'));
const timerPhaseP = labelP('timerPhaseP', oneOfP(TimerPhase));
export const timerPositionP = labelP('timerPositionP', oneOfP(TimerPosition));
export const userRolesP = labelP('userRolesP', fieldsP({ admin: booleanP, presenter: booleanP }));

/** The view modes. Each one says how much of the client is visible around the applet's page. */
export const clientViewModeP = labelP(
  'clientViewModeP',
  textsP('normal', 'primary-header-only', 'secondary-header-only', 'focused', 'fullscreen'),
);

/**
 * Only `device_name` and `kind` are optional. `kind` and `source` share the word 'play-content',
 * but 'stream' belongs to `kind` alone.
 */
const displayStateDisplayP = labelP(
  'displayStateDisplayP',
  fieldsP({
    device_id: stringP,
    device_name: optionalP(stringP),
    display_id: stringP,
    frozen: booleanP,
    hibernating: booleanP,
    hidden: booleanP,
    is_local: booleanP,
    is_presenter: booleanP,
    kind: optionalP(textsP('play-content', 'stream')),
    ready: booleanP,
    screens: arrayP(numberP),
    source: textsP('screen', 'camera', 'play-content'),
  }),
);

export const displayStatePayloadP = labelP(
  'displayStatePayloadP',
  fieldsP({ displays: arrayP(displayStateDisplayP), is_presenter: booleanP, local_device_id: stringP }),
);

export const controlStatusPayloadP = labelP(
  'controlStatusPayloadP',
  fieldsP({ control_screens: arrayP(numberP), in_control: booleanP, requesting_control: booleanP }),
);

/**
 * Nothing here ties the owner to the mode: `privacy_mode` can be true while both ids are null, so
 * readers have to handle that.
 */
export const clientPrivacyModeStatePayloadP = labelP(
  'clientPrivacyModeStatePayloadP',
  fieldsP({ owner_device_id: nullableP(stringP), owner_user_id: nullableP(stringP), privacy_mode: booleanP }),
);

export const roomDeviceP = labelP(
  'roomDeviceP',
  fieldsP({
    control_requested: booleanP,
    control_screens: arrayP(numberP),
    device_id: stringP,
    has_control: booleanP,
    is_presenter: booleanP,
    name: stringP,
    platform: stringP,
  }),
);

/**
 * The words of `stream_source` repeat those of `source` in `displayStateDisplayP`. The lists are
 * separate, so a new source has to be added to both.
 */
export const screenShareRequestPayloadP = labelP(
  'screenShareRequestPayloadP',
  fieldsP({ is_hidden: booleanP, is_restart: booleanP, stream_source: textsP('screen', 'camera', 'play-content') }),
);

/**
 * `success` and `failureReason` are parsed independently. A reason such as 'quota-full' becomes
 * undefined while `success` stays false, so a missing reason doesn't mean that the export worked.
 */
export const cloudExportResponseP = labelP(
  'cloudExportResponseP',
  fieldsP({
    // Tells the page why the client hasn't saved its picture in the cloud. An unknown reason doesn't make the whole
    // message invalid.
    failureReason: defaultP(
      undefined,
      labelP(
        'cloudExportFailureReasonP',
        textsP('account-linking-cancelled', 'error', 'in-progress', 'upload-cancelled'),
      ),
    ),
    message: stringP,
    success: booleanP,
  }),
);

/**
 * Each number is parsed by itself, so `remaining_time` isn't compared with `duration`.
 */
export const timerStatusPayloadP = labelP(
  'timerStatusPayloadP',
  fieldsP({
    duration: numberP,
    phase: timerPhaseP,
    position: timerPositionP,
    remaining_time: numberP,
    timer_panel_visible: optionalP(booleanP),
  }),
);

/**
 * `hasMultipleMonitors` has three outcomes: true, false and 'unknown_not_native'. That text is
 * truthy, so compare with `=== true` where unknown mustn't count as yes.
 */
export const platformInfoP = labelP(
  'platformInfoP',
  fieldsP({
    hasMultipleMonitors: orP(booleanP, strLiteralP('unknown_not_native')),
    hasTouch: booleanP,
    iosModel: stringP,
    iosType: stringP,
    isChrome: booleanP,
    isPortable: booleanP,
    isPwa: booleanP,
    isSafari: booleanP,
    locale: stringP,
    orientation: stringP,
    osVersion: arrayP(numberP),
    osVersionFriendly: stringP,
    platform: stringP,
    pwaVisitorIsMobile: booleanP,
    screenHeight: numberP,
    screenWidth: numberP,
    subPlatform: nullableP(stringP),
    userAgent: stringP,
    wrapper: stringP,
  }),
);
