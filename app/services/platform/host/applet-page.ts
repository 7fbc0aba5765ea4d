import type Logger from '../../../lib/logger/index.ts';

/**
 * Shows the page of an applet: in a frame (`browser/applet-frame.ts`), or in a guest view of the packaged browser
 * application. The frame and the view only carry messages. The component `applet-container` knows what they mean.
 */
export type OpenAppletPage = (request: AppletPageRequest) => AppletPage;

export interface AppletPageRequest {
  address: string;
  /** The element that the page fills. */
  area: HTMLElement;
  /** Returns what the page may do. Is called each time the page is loaded. */
  rights: () => AppletRights;
  /**
   * Call this with each message of the page, unchecked. Pass on only messages that the page itself has sent while it
   * was on the applet's own site, never those of a frame in the page or of another window.
   */
  onMessage: (message: unknown) => void;
  /** Call this when the page has loaded, or could not load. If the page then sends no message, `problem` is logged. */
  onLoad: (problem: string) => void;
  logger: Logger;
}

export interface AppletRights {
  downloads: boolean;
  microphone: boolean;
}

export interface AppletPage {
  /** Sends a message to the page while it is on the applet's own site. Returns false when there is no page. */
  send: (message: object) => boolean;
  /** Loads the page anew. */
  reload: () => void;
  close: () => void;
}
