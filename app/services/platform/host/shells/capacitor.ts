import { createBrowserHost } from '../browser/index.ts';
import type { CreateHost } from '../index.ts';

/** What the application on phones and tablets puts into the page. */
export interface PhoneFace {
  shell: 'capacitor';
  info: { system: 'ios' | 'android' };
}

export const createHost: CreateHost = (platform) => {
  const browser = createBrowserHost(platform);
  const { info } = globalThis.duruHost as PhoneFace;
  return {
    ...browser,
    wrapper: 'capacitor',
    packaged: true,
    system: {
      ...browser.system,
      mayUseCameras: (areListed) => Promise.resolve(info.system === 'ios' && areListed),
    },
    start: () => {
      browser.start();
      platform.platform = info.system;
    },
  };
};
