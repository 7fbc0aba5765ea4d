import type Logger from '../../lib/logger/index.ts';
import { setIntervalInRunLoop } from '../../lib/util/setIntervalInRunLoop.ts';

const CHECK = 100;

/** Browsers that know it have it on the window; it isn't in the types yet. */
interface PictureInPicture {
  requestWindow(options: { width: number; height: number; disallowReturnToOpener: boolean }): Promise<Window>;
}

export const pictureInPicture = () =>
  (window as { documentPictureInPicture?: PictureInPicture }).documentPictureInPicture;

/** The floating window starts without any style. */
export function copyStyles(to: Document) {
  for (const sheet of document.styleSheets) {
    try {
      const style = to.createElement('style');
      style.textContent = [...sheet.cssRules].map(({ cssText }) => cssText).join('\n');
      to.head.append(style);
    } catch {
      // The rules of another server can't be read, only loaded anew.
      const link = to.createElement('link');
      Object.assign(link, { href: sheet.href, media: sheet.media.mediaText, rel: 'stylesheet', type: sheet.type });
      to.head.append(link);
    }
  }
  to.documentElement.lang = document.documentElement.lang;
  to.title = document.title;
  to.body.dataset.on = 'ink';
}

/** The panels are as wide as the buttons above them. */
export function sizeOf(strip: HTMLElement) {
  return { height: strip.scrollHeight, width: (strip.firstElementChild ?? strip).scrollWidth };
}

/** Keeps the window as large as its content, once that changes. Gives the function that ends it. */
export function fitWindow(floating: Window, strip: HTMLElement, fitted: ReturnType<typeof sizeOf>, logger: Logger) {
  let hasFailed = false;
  const check = () => {
    const { height, width } = sizeOf(strip);
    const { innerHeight, innerWidth, outerHeight, outerWidth } = floating;
    if (height === fitted.height && width === fitted.width) return;
    if (height === innerHeight && width === innerWidth) return;
    const sizes = { height, innerHeight, innerWidth, outerHeight, outerWidth, width };
    try {
      floating.resizeTo(width + outerWidth - innerWidth, height + outerHeight - innerHeight);
      logger.info('detected size change, resizing pip window', sizes);
      fitted = { height, width };
      hasFailed = false;
    } catch (error) {
      // Browsers allow it for a moment after a click only.
      if (!hasFailed) logger.warn('failed to resize pip window, will retry', { error, ...sizes });
      hasFailed = true;
    }
  };
  const checking = setIntervalInRunLoop(check, CHECK);
  return () => clearInterval(checking);
}
