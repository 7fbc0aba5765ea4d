import { createBrowserHost } from '../browser/index.ts';
import type { CreateHost } from '../index.ts';

export const createHost: CreateHost = (platform) => {
  const browser = createBrowserHost(platform);
  return {
    ...browser,
    wrapper: 'chrome',
    packaged: true,
    system: { ...browser.system, mayUseCameras: () => Promise.resolve(false) },
    start: () => {
      browser.start();
      platform.platform = 'chrome';
    },
  };
};
