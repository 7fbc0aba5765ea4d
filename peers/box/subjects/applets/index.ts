/*
 * Starts and stops applets in a room, and hands the messages of their pages to `answerPage`. The
 * room's state holds the applets on offer and the one that runs. A start looks up the id among
 * those on offer, so an applet that the room doesn't offer is refused like an unknown id.
 */
import type { Room } from '../../room.ts';
import type { Subject } from '../../subject.ts';
import { Refusal, type Call, type Fields } from '../../types.ts';
import { APPLETS, WHITEBOARD, type Applet } from './list.ts';
import { answerPage } from './pages.ts';

interface ActiveApplet {
  applet_config: Applet;
  hidden: boolean;
  custom_params?: Fields;
  /** The lines of text that the applet shows on the display. */
  captions: string[];
  badge?: Fields;
}

declare module '../../room.ts' {
  interface State {
    activeApplet: ActiveApplet | null;
    applets: Applet[];
    enable_applets: boolean;
  }
}

/**
 * Lets presenters and devices with an entry in `control_list` pass. For others it throws, so
 * callers have no result to check.
 */
function checkRight({ state }: Room, { device }: Call) {
  if (!device.presenter && !state.control_list[device.id]) throw new Refusal('permission');
}

function start(room: Room, call: Call) {
  const { activeApplet, applets } = room.state;
  const applet = applets.find(({ id }) => id === call.data.applet_id);
  if (!applet) throw new Refusal('parameters');
  // Everybody may start the whiteboard while no applet runs.
  if (activeApplet || applet.name !== WHITEBOARD) checkRight(room, call);
  const custom_params = call.data.custom_params as Fields | undefined;
  // Replaces an applet that still runs, and its captions with it.
  room.set({ activeApplet: { applet_config: applet, captions: [], custom_params, hidden: false } });
}

/** Runs one applet at a time, and carries messages between its pages in the clients. */
export default {
  // Without a list of offered names, all applets stay in `applets` but `enable_applets` is false.
  // An empty list gives the reverse: true, with nothing to start.
  state: ({ applets: offered }) => ({
    activeApplet: null,
    applets: APPLETS.filter(({ name }) => offered?.includes(name) ?? true),
    enable_applets: offered !== undefined,
  }),
  onEmpty: ({ state }) => void (state.activeApplet = null),
  requests: {
    applet_start: {
      must: { applet_id: 'string' },
      may: { custom_params: 'record' },
      versions: [1, 2],
      answer: start,
    },
    applet_stop: {
      answer: (room, call) => {
        checkRight(room, call);
        room.set({ activeApplet: null });
      },
    },
    applet_message_from_client: { must: { message: 'record' }, answer: answerPage },
  },
} satisfies Subject;
