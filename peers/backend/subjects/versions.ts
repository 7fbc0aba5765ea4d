import type { Subject } from '../subject.ts';

declare module '../state.ts' {
  interface Data {
    /** The newest is what every client hears that asks whether its version may still be used. */
    version_answers: { update_available: boolean; outdated_level?: string; update_url?: string; message?: string }[];
  }
}

export default {
  seed: () => ({ version_answers: [{ update_available: false }] }),
  openRoutes: {
    'GET versions/client': ({ state }) => state.data.version_answers.at(-1),
  },
  control: {
    'PUT version-answer': ({ state }, answer) => void state.data.version_answers.push(answer),
  },
} satisfies Subject;
