import type { OverridedMixpanel } from 'mixpanel-browser';
import config from '../../config/index.ts';
import DuruService from '../../lib/bases/duru-service.ts';
import { firstScreen } from '../../lib/util/firstScreen.ts';
import { loadPart } from '../../lib/util/loadPart.ts';

/** How the client is used. Its data go to the backend's proxy, never to anybody else. */
export default class AnalyticsService extends DuruService {
  #client?: Promise<OverridedMixpanel>;

  start(token: string, backend: string) {
    this.#client ??= this.#load(token, backend);
    this.#client.catch((error: unknown) => this.logger.warn('mixpanel error', { args: [error] }));
  }

  identify(id: string, organisation: string) {
    void this.#client
      ?.then((client) => {
        client.identify(id);
        client.people.set('Organisation ID', organisation);
      })
      .catch((error: unknown) =>
        this.logger.warn('mixpanel identify failed, please ensure the mixpanel sdk is initialised correctly', {
          error,
        }),
      );
  }

  async #load(token: string, backend: string) {
    await firstScreen;
    const { default: client } = await loadPart(() => import('mixpanel-browser'));
    client.init(token, {
      api_host: `${backend}/proxy/mixpanel`,
      debug: true,
      error_reporter: (...args: unknown[]) => this.logger.warn('mixpanel error', { args }),
      track_pageview: 'full-url',
      loaded: () => {
        this.logger.info('mixpanel loaded');
        client.register({ 'Client Version': config.appVersion });
      },
    });
    return client;
  }
}
