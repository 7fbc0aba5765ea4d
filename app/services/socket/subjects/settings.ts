import { amountP, booleanP } from '../../../lib/validation/index.ts';
import type SocketService from '../index.ts';
import { keptField } from '../subject.ts';

/** Settings that are changed for a limited time. The box returns them to their default after `…Timeout` seconds. */
export const state = {
  chainEcho: {
    key: 'chain_echo',
    shape: booleanP,
    empty: false,
    changed: (socket: SocketService) => void (socket.chainEchoReceivedAt = performance.now()),
  },
  chainEchoDefault: { key: 'chain_echo_default', with: 'chain_echo', shape: booleanP, empty: false },
  chainEchoTimeout: { key: 'chain_echo_timeout', with: 'chain_echo', shape: amountP, empty: null },
  chainEchoReceivedAt: keptField(performance.now()),

  roomMute: {
    key: 'room_mute',
    shape: booleanP,
    empty: false,
    changed: (socket: SocketService) => void (socket.roomMuteReceivedAt = performance.now()),
  },
  roomMuteDefault: { key: 'room_mute_default', with: 'room_mute', shape: booleanP, empty: false },
  roomMuteTimeout: { key: 'room_mute_timeout', with: 'room_mute', shape: amountP, empty: null },
  roomMuteReceivedAt: keptField(performance.now()),

  signageDisable: {
    key: 'signage_disable',
    shape: booleanP,
    empty: false,
    changed: (socket: SocketService) => void (socket.signageDisableReceivedAt = performance.now()),
  },
  signageDisableDefault: { key: 'signage_disable_default', with: 'signage_disable', shape: booleanP, empty: false },
  signageDisableTimeout: { key: 'signage_disable_timeout', with: 'signage_disable', shape: amountP, empty: null },
  signageDisableReceivedAt: keptField(performance.now()),
};

export const getters = {
  hasChainEcho: (socket: SocketService) => socket.isMultiDisplay && socket.hasChainEchoFeature,
  hasRoomMute: (socket: SocketService) => socket.hasRoomMuteFeature && socket.currentUser.enableRoomMute,
};

export const methods = {
  setChainEcho: (socket: SocketService, chain_echo: boolean, timeout: number) =>
    socket.request('set_chain_echo', { chain_echo, timeout }),
  resetChainEcho: (socket: SocketService) =>
    socket.request('set_chain_echo', { chain_echo: socket.chainEchoDefault, version: 2 }),

  setRoomMute: (socket: SocketService, room_mute: boolean, timeout: number) =>
    socket.request('set_room_mute', { room_mute, timeout }),
  resetRoomMute: (socket: SocketService) =>
    socket.request('set_room_mute', { room_mute: socket.roomMuteDefault, version: 2 }),

  setSignageDisable: (socket: SocketService, signage_disable: boolean, timeout: number) =>
    socket.request('set_signage_disable', { signage_disable, timeout }),
  resetSignageDisable: (socket: SocketService) =>
    socket.request('set_signage_disable', { signage_disable: socket.signageDisableDefault, version: 2 }),
};
