import type { Subject } from '../subject.ts';

declare module '../state.ts' {
  interface Data {
    /** Clients that ask for updates get the last of these answers. */
    version_answers: { update_available: boolean; outdated_level?: string; update_url?: string; message?: string }[];
  }
}

export default {
  seed: () => ({ version_answers: [{ update_available: false }] }),
  openRoutes: {
    'GET versions/client': ({ state }) => state.data.version_answers.at(-1),
  },
} satisfies Subject;
