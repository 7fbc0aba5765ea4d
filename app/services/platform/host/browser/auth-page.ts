import { setIntervalInRunLoop } from '../../../../lib/util/setIntervalInRunLoop.ts';
import type { OpenAuthPage } from '../index.ts';

const SIZE = 600;
const PERIOD_MS = 500;

function features() {
  const top = innerHeight / 2 + screenY - SIZE / 2;
  const left = outerWidth / 2 + screenX - SIZE / 2;
  const bars = 'scrollbars=no,resizable=no,status=no,location=no,toolbar=no,menubar=no';
  return `${bars},width=${SIZE},height=${SIZE},top=${top},left=${left}`;
}

/** Opens the page in a popup window. */
export const openAuthPage: OpenAuthPage = ({ address, onMessage, onClosed }) => {
  const popup = window.open(address, 'duru-sso-login', features());
  // The browser has blocked the popup. Browsers open popups only shortly after a press of the user.
  if (!popup) return null;

  // Accept only messages of the popup, because other windows could send a false answer.
  const listen = ({ source, data, origin }: MessageEvent) => {
    if (source === popup) onMessage(data, origin);
  };
  window.addEventListener('message', listen);

  // After the popup has closed, wait for one more check before reporting that: an answer that the popup sent at the end
  // may still arrive.
  let wasClosed = false;
  const poll = setIntervalInRunLoop(() => {
    if (wasClosed) {
      clearInterval(poll);
      onClosed();
    }
    wasClosed = popup.closed;
  }, PERIOD_MS);

  return {
    clear: () => Promise.resolve(),
    close: () => {
      window.removeEventListener('message', listen);
      clearInterval(poll);
      popup.close();
    },
  };
};
