import type { TextKey } from '../../../lib/texts.ts';
import type { AccessMode } from '../../../services/socket/subjects/access.ts';
import type SocketService from '../../../services/socket/index.ts';
import type RoomSettingsTab from './index.gts';

/** The settings of the box that this tab switches on and off, by their names in `SocketService`. */
export const FLAGS = ['chainEcho', 'quadrants', 'roomMute', 'signageDisable'] as const;

/** The switches of this tab. `roomCode` and `openAccess` together make one setting of the box: its access mode. */
export type Choices = Record<(typeof FLAGS)[number] | 'roomCode' | 'openAccess', boolean>;

/** Returns the switches of this tab as the box's settings are now. */
export const choicesOf = (socket: SocketService): Choices => ({
  roomCode: socket.accessMode === 'code' || socket.accessMode === 'open',
  openAccess: socket.accessMode === 'open',
  chainEcho: Boolean(socket.chainEcho),
  quadrants: Boolean(socket.quadrants),
  roomMute: Boolean(socket.roomMute),
  signageDisable: Boolean(socket.signageDisable),
});

export function accessModeOf({ openAccess, roomCode }: Choices): AccessMode {
  if (!roomCode) return 'normal';
  return openAccess ? 'open' : 'code';
}

/** Changes one switch. Open access needs the room code, so it is turned off together with the room code. */
export function toggled(choices: Choices, name: keyof Choices): Choices {
  const changed = { ...choices, [name]: !choices[name] };
  return { ...changed, openAccess: changed.openAccess && changed.roomCode };
}

interface Row {
  choice: keyof Choices;
  /** An accessible name that is the same in all languages, so that other programs can find the check box. */
  name: string;
  label: TextKey;
  description: TextKey;
  isShown: (tab: RoomSettingsTab) => boolean;
}

/** The check boxes of this tab, from top to bottom. */
export const ROWS: Row[] = [
  {
    choice: 'quadrants',
    name: 'Split Screen',
    label: 'room_settings_tab.split_screen_checkbox',
    description: 'room_settings_tab.split_screen_description',
    isShown: ({ socket }) => socket.hasQuadrants,
  },
  {
    choice: 'roomCode',
    name: 'Room Code',
    label: 'room_settings_tab.room_code_checkbox',
    description: 'room_settings_tab.room_code_description',
    isShown: ({ currentUser }) => currentUser.enableAccessMode,
  },
  {
    choice: 'openAccess',
    name: 'Open Access',
    label: 'room_settings_tab.open_access_checkbox',
    description: 'room_settings_tab.open_access_description',
    isShown: ({ currentUser, session, socket }) =>
      session.read('organisation')?.market === 'education' && currentUser.enableAccessMode && !socket.studentLock,
  },
  {
    choice: 'signageDisable',
    name: 'Pause Signage',
    label: 'room_settings_tab.pause_signage_checkbox',
    description: 'room_settings_tab.pause_signage_description',
    isShown: ({ socket }) => socket.hasSignageDisableFeature,
  },
  {
    choice: 'chainEcho',
    name: 'All Display Audio',
    label: 'room_settings_tab.all_display_audio_checkbox',
    description: 'room_settings_tab.all_display_audio_description',
    isShown: ({ socket }) => socket.hasChainEcho,
  },
  {
    choice: 'roomMute',
    name: 'Room Mute',
    label: 'room_settings_tab.mute_room_checkbox',
    description: 'room_settings_tab.mute_room_description',
    isShown: ({ socket }) => socket.hasRoomMute,
  },
];

interface Step {
  isAllowed: (tab: RoomSettingsTab) => boolean;
  apply: (tab: RoomSettingsTab) => Promise<unknown>;
  /** Resets this setting of the box to its default. */
  reset?: (tab: RoomSettingsTab) => Promise<unknown>;
}

/** The requests with which the client applies the user's settings for the room, or restores the box's defaults. */
export const STEPS: Step[] = [
  {
    isAllowed: ({ currentUser }) => currentUser.enableAccessMode,
    apply: ({ choices, socket, timeout }) => socket.setAccessMode(accessModeOf(choices), timeout),
    reset: ({ socket }) => socket.resetAccessMode(),
  },
  {
    isAllowed: ({ socket }) => socket.hasChainEcho,
    apply: ({ choices, socket, timeout }) => socket.setChainEcho(choices.chainEcho, timeout),
    reset: ({ socket }) => socket.resetChainEcho(),
  },
  {
    isAllowed: ({ socket }) => socket.hasQuadrants,
    apply: ({ choices, socket, timeout }) => socket.setQuadrants(choices.quadrants, timeout),
  },
  {
    isAllowed: ({ socket }) => socket.hasRoomMute,
    apply: ({ choices, socket, timeout }) => socket.setRoomMute(choices.roomMute, timeout),
    reset: ({ socket }) => socket.resetRoomMute(),
  },
  {
    isAllowed: ({ socket }) => socket.hasSignageDisableFeature,
    apply: ({ choices, socket, timeout }) => socket.setSignageDisable(choices.signageDisable, timeout),
    reset: ({ socket }) => socket.resetSignageDisable(),
  },
];
