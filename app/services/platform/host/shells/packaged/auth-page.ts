import type { PackagedAppApi } from '../../../../../../shells/packaged/api.ts';
import type PlatformService from '../../../index.ts';
import type { OpenAuthPage } from '../../index.ts';
import { createGuestView } from './guest-view.ts';

/** Shows the page for a sign-in inside the client's page. */
export const embeddedPage =
  (shell: PackagedAppApi, { backend, logger }: PlatformService): OpenAuthPage =>
  ({ address, area, onMessage, onNavigate }) => {
    const { close, element } = createGuestView(shell, {
      begins: ({ address: at }) => {
        if (!onNavigate(at)) end();
      },
      // The page for the sign-in waits for a message from the client. It sends its answer to the window that the
      // message came from.
      loaded: () => element.contentWindow?.postMessage({ message: 'saml-init' }, new URL(backend).origin),
    });
    const listen = ({ data, origin, source }: MessageEvent) => {
      if (source === element.contentWindow) onMessage(data, origin);
    };
    const end = () => {
      window.removeEventListener('message', listen);
      close();
    };
    window.addEventListener('message', listen);
    element.title = 'Log In';
    element.src = address;
    area.append(element);
    logger.info('showing a page to sign in on');
    return { isEmbedded: true, clear: () => shell.views.forgetUsers(), close: end };
  };
