/*
 * Runs one poll at a time in a room, from its start to its end. A start builds a `Poll`, offers it
 * to the devices in the room and stores it in the state, where `seenBy` turns it into a separate
 * view for each device. Students who join later are added on arrival, and an accepted answer
 * changes the stored poll and announces it again. A stop request, the time limit or an empty room
 * ends the poll. Screenshots follow after the reply, and a web route serves them.
 */
import { toPng } from '../../picture.ts';
import type { Room } from '../../room.ts';
import { perRoom, type Subject } from '../../subject.ts';
import { Refusal, type Call } from '../../types.ts';
import { Poll, type Question } from './poll.ts';
import { EMOJIS, TEMPLATES } from './templates.ts';

declare module '../../room.ts' {
  interface State {
    instant_poll: Poll | null;
    question: Poll | null;
  }
}

const SECOND_MS = 1000;

/** Screenshots of the displays from the moment when the poll began, by the id of the display. */
const picturesOf = perRoom(() => new Map<string, Buffer>());
/** The timers that end polls with a time limit, by room. */
const clocks = new WeakMap<Room, NodeJS.Timeout>();

/**
 * Both entries hold the same poll, or both are null. They differ only in the view that `seenBy`
 * derives from them.
 */
const push = (room: Room, poll: Poll | null) => room.set({ instant_poll: poll, question: poll });

/**
 * Also stops the time limit, which would otherwise end a later poll too early.
 */
function end(room: Room) {
  clearTimeout(clocks.get(room));
  push(room, null);
}

/**
 * The client's own questions win over a template. Overrides match template questions by position:
 * with `pace` and `[{ time_limit: 30 }]`, the first question keeps its label and answers but gets
 * 30 seconds. A question without an override stays as it is.
 */
function questionsOf({ overrides, questions, template_id }: Call['data']): Question[] {
  if (Array.isArray(questions) && questions.length > 0) return questions as Question[];
  const template = TEMPLATES.get(String(template_id));
  if (!template) throw new Refusal('parameters');
  const changes = Array.isArray(overrides) ? (overrides as Partial<Question>[]) : [];
  return template.questions.map((question, index) => ({ ...question, ...changes[index] }));
}

/** Adds screenshots of the displays to the poll. They remind the teacher what the class was looking at. */
async function addPictures(room: Room, poll: Poll) {
  for (const { data, id, screens } of room.visibleDisplays) {
    const frame = room.pictures.get(id);
    if (!frame || data.privacy_mode || room.state.privacy_mode) continue;
    const picture = await toPng(frame);
    // The poll may have ended during the conversion. Without this check, an old picture could land
    // among those of the next poll.
    if (room.state.instant_poll !== poll) return;
    picturesOf(room).set(id, picture);
    const url = `${room.url}/polls/${id}.png`;
    poll.screenshots.push({ screens, secure_url: url, url });
    room.set({ instant_poll: poll });
  }
}

function start(room: Room, call: Call) {
  if (room.state.instant_poll) throw new Refusal('later');
  const { device, data } = call;
  // Runs before anything in the room changes, so a refusal for wrong parameters leaves no trace.
  const poll = new Poll(device, questionsOf(data), data.template_id);
  for (const other of room.devices.values()) poll.ask(other);
  picturesOf(room).clear();
  const limit = poll.question?.time_limit;
  // A limit of null or 0 sets no timer, and 30 gives 30,000 ms. `unref` lets the process exit
  // while the timer is pending.
  if (limit) clocks.set(room, setTimeout(() => end(room), limit * SECOND_MS).unref());
  push(room, poll);
  call.afterReply(() => void addPictures(room, poll));
}

function runningIn({ state: { instant_poll } }: Room) {
  if (!instant_poll) throw new Refusal('later');
  return instant_poll;
}

export default {
  state: () => ({ instant_poll: null, question: null }),
  seenBy: {
    instant_poll: (poll, device) => poll?.recordFor(device) ?? null,
    question: (poll, device) => poll?.questionFor(device) ?? null,
  },
  computed: (room) => ({
    poll_emojis: Object.fromEntries(
      EMOJIS.map((name) => {
        const url = `${room.url}/subjects/polls/${name}.svg`;
        return [name, { name, secure_url: url, url }];
      }),
    ),
    poll_templates: Object.fromEntries(TEMPLATES),
  }),
  onJoin: (room, device) => {
    const { instant_poll } = room.state;
    // `ask` returns false for presenters and for students who are back after a reload, so their
    // joining announces nothing.
    if (instant_poll?.ask(device)) room.set({ instant_poll });
  },
  onEmpty: end,
  web: {
    'GET polls/:name': ({ room }, { params, response }) => {
      // The name is the display's id plus `.png`, as in the addresses from `addPictures`.
      const picture = picturesOf(room).get(params.name?.replace('.png', '') ?? '');
      response.writeHead(picture ? 200 : 404, { 'Content-Type': 'image/png' }).end(picture);
    },
  },
  requests: {
    poll_start: {
      must: { delay: 'number', type: 'string' },
      may: { overrides: 'list', questions: 'list', template_id: 'string', version: 'number' },
      isForPresenters: true,
      versions: [1, 2],
      answer: start,
    },
    poll_respond: {
      may: { answer: 'number', label: 'string', version: 'number' },
      answer: (room, { data, device }) => {
        const poll = runningIn(room);
        if (!poll.respond(device, data)) throw new Refusal('parameters');
        // `respond` has changed the poll in place, so setting the same object again is what
        // announces the answer.
        room.set({ instant_poll: poll });
      },
    },
    poll_stop: {
      must: { type: 'string' },
      isForPresenters: true,
      answer: (room) => {
        runningIn(room);
        end(room);
      },
    },
    poll_active: {
      must: { active: 'boolean', type: 'string' },
      isForPresenters: true,
      answer: (room) => void runningIn(room),
    },
  },
} satisfies Subject;
