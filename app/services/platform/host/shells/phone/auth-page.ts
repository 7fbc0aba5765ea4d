import type { PhoneApi } from '../../../../../../shells/phone/api.ts';
import { setIntervalInRunLoop } from '../../../../../lib/util/setIntervalInRunLoop.ts';
import type PlatformService from '../../../index.ts';
import type { OpenAuthPage } from '../../index.ts';

const OPTIONS = 'location=no,hardwareback=no,zoom=no,closebuttoncaption=Cancel,spoofWebview=yes,clearsessioncache=yes';
const PERIOD_MS = 500;

/**
 * The page for the sign-in can't send its answer to the client. It writes the answer into this variable, where the
 * client reads it.
 */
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
      const answer = await browser.run(ANSWER).catch(() => undefined); // the script fails while another page loads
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
        // Read the answer only from a page of the backend. Other pages could write a false answer.
        if (new URL(at).origin !== new URL(backend).origin) return;
        clearInterval(poll);
        void readAnswer();
        poll = setIntervalInRunLoop(() => void readAnswer(), PERIOD_MS);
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
    // `clear` needn't do anything: the in-app browser signs everybody out each time it opens.
    return { clear: () => Promise.resolve(), close };
  };
