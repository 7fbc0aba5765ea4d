import type { Subject } from '../subject.ts';

export default {
  openRoutes: {
    'GET versions/client': () => ({ update_available: false }),
  },
} satisfies Subject;
