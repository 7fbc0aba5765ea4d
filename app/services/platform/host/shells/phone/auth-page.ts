import type { PhoneApi } from '../../../../../../shells/phone/api.ts';
import { setIntervalInRunLoop } from '../../../../../lib/util/setIntervalInRunLoop.ts';
import type PlatformService from '../../../index.ts';
import type { OpenAuthPage } from '../../index.ts';

const OPTIONS = 'location=no,hardwareback=no,zoom=no,closebuttoncaption=Cancel,spoofWebview=yes,clearsessioncache=yes';
/** In ms. */
const PERIOD = 500;

/** The page can't post its answer out of this window, so it leaves it in a variable. */
const ANSWER = 'window.duruMessage';

export const inAppBrowser =
  ({ browser, on }: PhoneApi, platform: PlatformService): OpenAuthPage =>
  ({ address, hidden, onClosed, onMessage, onNavigate }) => {
    const { backend, logger } = platform;
    let poll: number | undefined;
    let isAnswered = false;
    const close = () => {
      clearInterval(poll);
      browser.close().catch((error: unknown) => logger.warn('the in-app browser does not close', { error }));
    };

    async function readAnswer() {
      logger.info('injecting script into IAB...');
      const answer = await browser.run(ANSWER).catch(() => undefined); // the page may be on its way to another one
      if (!answer || isAnswered) return;
      isAnswered = true;
      onMessage(answer, backend);
      close();
    }

    const listening = [
      on('browser.begins', (at) => {
        clearInterval(poll);
        if (!onNavigate(at)) close();
      }),
      on('browser.loaded', (at) => {
        // Only the backend answers. What another page leaves in its variables is its own affair.
        if (new URL(at).origin !== new URL(backend).origin) return;
        clearInterval(poll);
        void readAnswer();
        poll = setIntervalInRunLoop(() => void readAnswer(), PERIOD);
      }),
      on('browser.closed', () => {
        clearInterval(poll);
        for (const stop of listening) stop();
        onClosed();
      }),
    ];

    browser.open(address, hidden ? `${OPTIONS},hidden=yes` : OPTIONS).catch((error: unknown) => {
      logger.error('the in-app browser does not open', { error });
      onClosed();
    });
    // It forgets who has signed in each time that it opens.
    return { clear: () => Promise.resolve(), close };
  };
