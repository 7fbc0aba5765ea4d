import type { Subject } from '../subject.ts';

export default {
  routes: {
    'GET ice_servers': () => ({ ice_servers: [] }),
  },
} satisfies Subject;
