import type Logger from '../../../lib/logger/index.ts';

/**
 * The seam between an applet's container and whatever shows the applet's page: a frame (`browser/applet-frame.ts`), or
 * the guest view of the packaged browser application. Both only carry messages. What these mean is the container's.
 */
export type OpenAppletPage = (request: AppletPageRequest) => AppletPage;

export interface AppletPageRequest {
  address: string;
  /** The page fills it. */
  area: HTMLElement;
  /** What the page may do. Asked each time when the page is loaded. */
  rights: () => AppletRights;
  /**
   * The page has said something. Only what the page itself has sent may come here, never a frame in it or another
   * window, and only while the page is still on the applet's own site. Nobody has checked what the message holds.
   */
  onMessage: (message: unknown) => void;
  /** The page has loaded, or failed to. `problem` is what to log if it never says anything. */
  onLoad: (problem: string) => void;
  logger: Logger;
}

export interface AppletRights {
  downloads: boolean;
  microphone: boolean;
}

export interface AppletPage {
  /** Only the applet's own site gets the message. Returns false when there is no page. */
  send: (message: object) => boolean;
  /** Loads the page anew. */
  reload: () => void;
  close: () => void;
}
