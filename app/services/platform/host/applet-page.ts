import type Logger from '../../../lib/logger/index.ts';

/**
 * Shows the page of an applet inside the client. Passes on the messages between this page and the component
 * `applet-container`, which knows what they mean.
 */
export type OpenAppletPage = (request: AppletPageRequest) => AppletPage;

interface AppletPageRequest {
  address: string;
  /** The element that contains the applet's page. The page fills it completely. */
  area: HTMLElement;
  /**
   * Returns whether the applet's page may download files and use the microphone. Call this each time before you load
   * the page.
   */
  rights: () => AppletRights;
  /**
   * Call this with each message that the page itself has sent from the applet's own site. Ignore messages of other
   * sites, of frames in the page and of other windows. `onMessage` checks the content of the message.
   */
  onMessage: (message: unknown) => void;
  /**
   * Call this when the page has loaded, or could not load. If the page hasn't sent a message soon after that, the
   * client logs `problem` and loads the page again, but only a few times.
   */
  onLoad: (problem: string) => void;
  logger: Logger;
}

export interface AppletRights {
  downloads: boolean;
  microphone: boolean;
}

export interface AppletPage {
  /** Sends a message to the page, but only to the applet's own site. Returns false when there is no page. */
  send: (message: object) => boolean;
  reload: () => void;
  close: () => void;
}
