import type { OverridedMixpanel } from 'mixpanel-browser';
import config from '../../config/index.ts';
import DuruService from '../../lib/bases/duru-service.ts';
import { firstScreen } from '../../lib/util/firstScreen.ts';

const VERSION = { 'Client Version': config.appVersion };
/** Matches the names under which the library stores its data in the browser. */
const STORED = /^(mp_|__mp)/;

/** Records which pages people open. The client sends this to the analytics service through a proxy at the backend. */
export default class AnalyticsService extends DuruService {
  #isStarted = false;
  #loaded = Promise.withResolvers<OverridedMixpanel>();

  start(token: string, backend: string) {
    if (this.#isStarted) return;
    this.#isStarted = true;
    this.#load(token, backend).then(this.#loaded.resolve, (error: unknown) =>
      this.logger.warn('mixpanel error', { args: [error] }),
    );
  }

  identify(id: string, organisation: string) {
    void this.#loaded.promise
      .then((client) => {
        client.identify(id);
        client.people.set('Organisation ID', organisation);
      })
      .catch((error: unknown) =>
        this.logger.warn('mixpanel identify failed, please ensure the mixpanel sdk is initialised correctly', {
          error,
        }),
      );
  }

  /** Forgets the user who has signed out, so that the actions of the next user don't count as theirs. */
  forgetPerson() {
    // The library may never load, for example without a network, but an earlier start has left its data here.
    for (const name of Object.keys(localStorage)) if (STORED.test(name)) localStorage.removeItem(name);
    void this.#loaded.promise
      .then((client) => {
        client.reset();
        client.register(VERSION);
      })
      .catch((error: unknown) => this.logger.warn('mixpanel reset failed', { error }));
  }

  async #load(token: string, backend: string) {
    await firstScreen;
    // This file of the library can't record the screen. The main one can.
    const { default: client } = await import('mixpanel-browser/dist/mixpanel-core.cjs.js');
    client.init(token, {
      api_host: `${backend}/proxy/mixpanel`,
      debug: true,
      // Send each event at once: the library would store a queue of them with the user's id.
      batch_requests: false,
      persistence: 'localStorage',
      error_reporter: (...args: unknown[]) => this.logger.warn('mixpanel error', { args }),
      track_pageview: 'full-url',
      loaded: () => {
        this.logger.info('mixpanel loaded');
        client.register(VERSION);
      },
    });
    return client;
  }
}
