/*
 * Steers a running box from outside: a table maps a method and path to a function that gets the
 * box, the data sent with the command and the values of placeholders such as `:who`. Some entries
 * only read the box or its room, others change them at once.
 */
import type { Box } from './index.ts';
import { colourOf } from './picture.ts';
import type { Control } from './subject.ts';

/** The answer must be sent before the restart closes all connections. */
const TIME_TO_ANSWER_MS = 50;

/**
 * Size and colour stay undefined until a receiver has its first frame, but the receiver is listed
 * all the same.
 */
const streamsOf = ({ room }: Box) =>
  [...room.receivers].map(([display_id, { firstFrameAt, frames, lastFrame, video }]) => ({
    display_id,
    frames,
    frame_rate: video.perSecond,
    first_frame_at: firstFrameAt,
    width: lastFrame?.width,
    height: lastFrame?.height,
    colour: lastFrame && colourOf(lastFrame),
  }));

/**
 * Takes an id or a name. When several devices share a name, the first in `room.devices` is meant.
 */
function deviceOf({ room }: Box, wanted: string) {
  const device = [...room.devices.values()].find(({ id, name }) => id === wanted || name === wanted);
  if (!device) throw new Error(`Nobody here is called ${wanted}.`);
  return device;
}

/** Commands that change a running box: `curl -X POST …/control/restart -d '{"pause":3000}'`. */
export const CONTROLS: Record<string, Control> = {
  'GET log': ({ log }) => log,
  'DELETE log': (box) => void (box.log = []),
  'GET state': ({ room }) => ({
    ...room.fullState,
    devices: [...room.devices.values()].map((one) => room.describe(one)),
  }),
  'PATCH state': ({ room }, changes) => room.set(changes),
  'GET streams': streamsOf,
  'PATCH streams': ({ room }, changes) => {
    // Lays the changes over the room's present values and picks four switches.
    // `{"takesMusic":false}` thus leaves the other three as they are, and unknown fields never
    // reach the room.
    const { dropsCandidates, streamOrder, takesMusic, withholdsReady } = { ...room, ...changes };
    Object.assign(room, { dropsCandidates, streamOrder, takesMusic, withholdsReady });
  },
  'PUT faults': (box, faults) => void (box.faults = faults),
  'PATCH door': ({ door }, changes) => void Object.assign(door, changes),
  'POST push/:name': ({ room }, data, { name = '' }) => room.tellAll(name, data),
  'POST people': (box, person) => ({ id: box.enter(person).id }),
  'POST people/:who/:name': (box, data, { who = '', name = '' }) => box.act(deviceOf(box, who), name, data),
  'POST hang': (box) => box.hang(),
  'POST wake': (box) => box.wake(),
  'POST drop': (box, { isMeant }) => box.dropLinks(isMeant),
  'POST reset': (box, options) => box.reset(options),
  'POST restart': (box, { pause }) => void setTimeout(() => void box.restart(pause), TIME_TO_ANSWER_MS),
};
