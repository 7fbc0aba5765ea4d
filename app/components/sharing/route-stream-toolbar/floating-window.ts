import type Logger from '../../../lib/logger/index.ts';
import { setIntervalInRunLoop } from '../../../lib/util/setIntervalInRunLoop.ts';

const CHECK_MS = 100;

/** TypeScript doesn't know the browsers' `documentPictureInPicture` yet, and some browsers don't have it. */
interface PictureInPicture {
  requestWindow(options: { width: number; height: number; disallowReturnToOpener: boolean }): Promise<Window>;
}

export const pictureInPicture = () =>
  (window as { documentPictureInPicture?: PictureInPicture }).documentPictureInPicture;

/**
 * Returns a style sheet's rules with absolute addresses. Relative addresses of fonts and pictures would break in the
 * copy.
 */
function rulesOf({ cssRules, href }: CSSStyleSheet) {
  const text = [...cssRules].map(({ cssText }) => cssText).join('\n');
  const base = href ?? document.baseURI;
  return text.replace(/url\("([^"]+)"\)/g, (_match, address: string) => `url("${new URL(address, base).href}")`);
}

/** Copies the page's styles into the floating window, which is a new document without any styles. */
export function copyStyles(to: Document) {
  for (const sheet of document.styleSheets) {
    try {
      const style = to.createElement('style');
      style.textContent = rulesOf(sheet);
      to.head.append(style);
    } catch {
      // Browsers don't let a page read style sheets of other servers. Link to them instead.
      const link = to.createElement('link');
      Object.assign(link, { href: sheet.href, media: sheet.media.mediaText, rel: 'stylesheet', type: sheet.type });
      to.head.append(link);
    }
  }
  to.documentElement.lang = document.documentElement.lang;
  to.title = document.title;
  to.body.dataset.on = 'ink';
}

/**
 * Returns the size that the window needs. The row of buttons sets the width, because the panels below it fit into any
 * width. `scrollHeight` would include the turning circle of a pressed button.
 */
export function sizeOf(strip: HTMLElement) {
  return { height: strip.offsetHeight, width: (strip.firstElementChild ?? strip).scrollWidth };
}

/**
 * Resizes the window whenever its content changes size. Returns the function that stops this.
 *
 * If the browser enlarges all pages, it also enlarges this window's page, but not the window. The content then shrinks
 * until the window, which was opened for `width`, shows all of its buttons.
 */
export function fitWindow(
  floating: Window,
  strip: HTMLElement,
  fitted: ReturnType<typeof sizeOf>,
  width: number,
  logger: Logger,
) {
  let scale = 1;
  const shrink = (needed: number) => {
    scale = Math.min(1, floating.innerWidth / needed) || 1;
    strip.style.zoom = String(scale);
  };
  shrink(width);
  floating.addEventListener('resize', () => shrink(sizeOf(strip).width));
  let hasFailed = false;
  const check = () => {
    const { height, width } = sizeOf(strip);
    const { outerHeight, outerWidth } = floating;
    const innerHeight = Math.round(floating.innerHeight / scale);
    const innerWidth = Math.round(floating.innerWidth / scale);
    if (height === fitted.height && width === fitted.width) return;
    if (height === innerHeight && width === innerWidth) return;
    const sizes = { height, innerHeight, innerWidth, outerHeight, outerWidth, width };
    try {
      floating.resizeTo(width + outerWidth - innerWidth, height + outerHeight - innerHeight);
      logger.info('detected size change, resizing pip window', sizes);
      fitted = { height, width };
      hasFailed = false;
    } catch (error) {
      // Browsers allow a resize only right after a click. The next check tries again.
      if (!hasFailed) logger.warn('failed to resize pip window, will retry', { error, ...sizes });
      hasFailed = true;
    }
  };
  const checking = setIntervalInRunLoop(check, CHECK_MS);
  return () => clearInterval(checking);
}
