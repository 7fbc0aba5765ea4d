import { booleanP } from '../../../lib/validation/index.ts';
import type Room from '../index.ts';
import { amountP } from '../shapes.ts';
import { keptField } from '../subject.ts';

/** Settings that the box returns to their default when their time, in seconds, is up. */
export const state = {
  chainEcho: {
    key: 'chain_echo',
    shape: booleanP,
    empty: false,
    changed: (room: Room) => void (room.chainEchoReceivedAt = performance.now()),
  },
  chainEchoDefault: { key: 'chain_echo_default', with: 'chain_echo', shape: booleanP, empty: false },
  chainEchoTimeout: { key: 'chain_echo_timeout', with: 'chain_echo', shape: amountP, empty: null },
  chainEchoReceivedAt: keptField(performance.now()),

  roomMute: {
    key: 'room_mute',
    shape: booleanP,
    empty: false,
    changed: (room: Room) => void (room.roomMuteReceivedAt = performance.now()),
  },
  roomMuteDefault: { key: 'room_mute_default', with: 'room_mute', shape: booleanP, empty: false },
  roomMuteTimeout: { key: 'room_mute_timeout', with: 'room_mute', shape: amountP, empty: null },
  roomMuteReceivedAt: keptField(performance.now()),

  signageDisable: {
    key: 'signage_disable',
    shape: booleanP,
    empty: false,
    changed: (room: Room) => void (room.signageDisableReceivedAt = performance.now()),
  },
  signageDisableDefault: { key: 'signage_disable_default', with: 'signage_disable', shape: booleanP, empty: false },
  signageDisableTimeout: { key: 'signage_disable_timeout', with: 'signage_disable', shape: amountP, empty: null },
  signageDisableReceivedAt: keptField(performance.now()),
};

export const getters = {
  hasChainEcho: (room: Room) => room.isMultiDisplay && room.hasChainEchoFeature,
  hasRoomMute: (room: Room) => room.hasRoomMuteFeature && room.currentUser.enableRoomMute,
};

export const methods = {
  setChainEcho: (room: Room, chain_echo: boolean, timeout: number) =>
    room.request('set_chain_echo', { chain_echo, timeout }),
  resetChainEcho: (room: Room) => room.request('set_chain_echo', { chain_echo: room.chainEchoDefault, version: 2 }),

  setRoomMute: (room: Room, room_mute: boolean, timeout: number) =>
    room.request('set_room_mute', { room_mute, timeout }),
  resetRoomMute: (room: Room) => room.request('set_room_mute', { room_mute: room.roomMuteDefault, version: 2 }),

  setSignageDisable: (room: Room, signage_disable: boolean, timeout: number) =>
    room.request('set_signage_disable', { signage_disable, timeout }),
  resetSignageDisable: (room: Room) =>
    room.request('set_signage_disable', { signage_disable: room.signageDisableDefault, version: 2 }),
};
