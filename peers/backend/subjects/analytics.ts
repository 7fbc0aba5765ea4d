import type { Subject } from '../subject.ts';

const accept = () => 1;

/** Stands in for the service that counts how the client is used. */
export default {
  rootRoutes: {
    'GET proxy/mixpanel/client_token': () => ({ client_token: 'development' }),
    'GET proxy/mixpanel/*': accept,
    'POST proxy/mixpanel/*': accept,
  },
} satisfies Subject;
