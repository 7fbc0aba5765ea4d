import { screensOf, takes } from '../displays.ts';
import { mayStop } from '../permissions.ts';
import type { Room } from '../room.ts';
import type { Kinds, Subject } from '../subject.ts';
import { Refusal, type Call } from '../types.ts';

/**
 * Finds the displays that a request stops. On the screens that it names, it stops the preview that its sender has
 * opened or is shown in, or otherwise what the class sees. If it names no screens, it stops both.
 */
function displaysToStop(room: Room, { data, device }: Call, screens: number[]) {
  const there = room.displays.filter((display) => display.screens.some((position) => screens.includes(position)));
  if (data.screens === undefined) return there;
  const preview = there.find(
    (display) => display.data.hidden && [display.client.id, room.streamerOf(display)].includes(device.id),
  );
  return preview ? [preview] : there.filter(({ data }) => !data.hidden);
}

function displayNone(room: Room, call: Call) {
  const screens = screensOf(room, call);
  const there = displaysToStop(room, call, screens);
  const allowed = there.filter((display) => mayStop(room, call.device, display));
  if (there.length > 0 && allowed.length === 0) throw new Refusal('permission');
  const ended = room.clear(screens, allowed);
  room.pushDisplays(ended);
}

const DISPLAY: Kinds = { display_id: 'string' };

/** Requests that work for all types of displays. */
export default {
  requests: {
    display_none: { must: { version: 'number' }, may: { screens: 'list' }, answer: displayNone },
    set_mute: { must: { ...DISPLAY, mute: 'boolean' }, answer: takes('mute') },
    set_privacy_mode: {
      must: { ...DISPLAY, privacy_mode: 'boolean', version: 'number' },
      versions: [1, 3],
      answer: takes('privacy_mode'),
    },
    set_volume: { must: { ...DISPLAY, volume: 'number' }, versions: [1, 1], answer: takes('volume') },
  },
} satisfies Subject;
