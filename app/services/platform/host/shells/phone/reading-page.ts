import type { PhoneApi } from '../../../../../../shells/phone/api.ts';
import type PlatformService from '../../../index.ts';
import type { OpenReadingPage } from '../../index.ts';

const OPTIONS = 'location=no,hardwareback=no,zoom=no,closebuttoncaption=Close Content';

export const readingPage =
  ({ browser, on }: PhoneApi, { logger }: PlatformService): OpenReadingPage =>
  (address, closed) => {
    let isOpen = true;
    const end = () => {
      isOpen = false;
      stop();
    };
    const stop = on('browser.closed', () => {
      end();
      closed();
    });
    browser.open(address, OPTIONS).catch((error: unknown) => {
      logger.error('the in-app browser does not open', { error });
      end();
      closed();
    });
    return () => {
      if (!isOpen) return;
      end();
      browser.close().catch((error: unknown) => logger.warn('the in-app browser does not close', { error }));
    };
  };
