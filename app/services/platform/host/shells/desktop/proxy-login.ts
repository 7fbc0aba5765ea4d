import type { DesktopApi, KeptProxyLogin } from '../../../../../../shells/desktop/api.ts';
import { secretStore } from '../../../../../lib/device-storage/secret-store.ts';
import type Logger from '../../../../../lib/logger/index.ts';
import { objectP, stringP, validate } from '../../../../../lib/validation/index.ts';

const NAME = 'duru:proxy-login';
const loginP = objectP({ username: stringP, password: stringP, proxy: stringP });

async function find(): Promise<KeptProxyLogin | null> {
  const text = await secretStore()?.get(NAME);
  return text ? validate(JSON.parse(text), loginP) : null;
}

/**
 * Stores the login that the network's proxy has accepted. At the next start, the program around the page gets it back.
 */
export function keepProxyLogin({ on, proxy }: DesktopApi, logger: Logger) {
  const fail = (error: unknown) => logger.warn('the login of the proxy was not kept', { error });
  on('proxy.accepted', (login) => void secretStore()?.set(NAME, JSON.stringify(login)).catch(fail));
  find()
    .catch((error: unknown) => {
      fail(error);
      return null;
    })
    .then((login) => proxy.remember(login))
    .catch(fail);
}
