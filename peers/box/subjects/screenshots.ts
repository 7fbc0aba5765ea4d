/*
 * Answers a request for a picture of a display. It picks the display, checks privacy, waits for
 * the requested delay and then takes the first source that fits: the latest stream frame, the
 * address of an image that is playing, or a photograph of the display.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { toPng } from '../picture.ts';
import type { Room } from '../room.ts';
import type { Subject } from '../subject.ts';
import { playersOf } from './content/index.ts';
import { Refusal, type Call } from '../types.ts';

async function takeScreenshot(room: Room, { data, device }: Call) {
  // Display id and screen are both optional filters. Without them, the first display matches.
  const display = room.displays.find(
    ({ id, screens }) =>
      (data.display_id ?? id) === id && (data.screen === undefined || screens.includes(Number(data.screen))),
  );
  if (!display) throw new Refusal('parameters');
  const isPrivate = display.data.privacy_mode === true || room.state.privacy_mode;
  // Hidden displays are refused to everybody, private ones to all but the device that streams
  // them.
  if (display.data.hidden || (isPrivate && room.streamerOf(display) !== device.id)) throw new Refusal('private');
  await wait(Number(data.delay) || 0);
  const picture = room.pictures.get(display.id);
  if (picture) return { data_uri: `data:image/png;base64,${(await toPng(picture)).toString('base64')}` };
  const { type, url = '' } = playersOf(room).get(display.id)?.current ?? {};
  const data_uri = type === 'image' ? url : await room.photograph(display.id);
  if (!data_uri) throw new Refusal('later');
  return { data_uri };
}

export default {
  requests: {
    get_screenshot: {
      must: { delay: 'number', version: 'number' },
      may: { display_id: 'string', screen: 'number' },
      versions: [1, 4],
      oldVersions: [],
      answer: takeScreenshot,
    },
  },
} satisfies Subject;
