import type { AppletRights, OpenAppletPage } from '../applet-page.ts';

/**
 * Sets whether the applet's page may download files and use the microphone. This takes effect when the frame loads its
 * next page.
 */
export function setRights(frame: HTMLIFrameElement, { downloads, microphone }: AppletRights) {
  frame.setAttribute('sandbox', `allow-scripts allow-same-origin${downloads ? ' allow-downloads' : ''}`);
  frame.allow = microphone ? 'microphone' : '';
}

/** Shows an applet's page in a frame. All shells use this, except the application for Chromebooks. */
export const openAppletFrame: OpenAppletPage = ({ address, area, logger, onLoad, onMessage, rights }) => {
  const site = new URL(address).origin;
  const frame = document.createElement('iframe');
  frame.title = 'Applet Frame';
  frame.src = address;
  frame.setAttribute('scrolling', 'no');
  frame.addEventListener('load', () => onLoad('iframe loaded but no SDK message received'));

  const receive = ({ data, origin, source }: MessageEvent) => {
    if (source !== frame.contentWindow) return;
    if (origin === site) onMessage(data);
    else {
      const origins = { actualOrigin: origin, expectedOrigin: site };
      logger.warn('received message from applet iframe with unexpected origin', origins);
    }
  };
  window.addEventListener('message', receive);

  const load = () => {
    setRights(frame, rights());
    // Inserting the frame again loads its page. Setting `src` again does nothing when the address has a fragment.
    area.append(frame);
  };
  load();

  return {
    send: (message) => {
      frame.contentWindow?.postMessage(message, site);
      return frame.contentWindow !== null;
    },
    reload: load,
    close: () => {
      window.removeEventListener('message', receive);
      frame.remove();
    },
  };
};
