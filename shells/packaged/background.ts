import type { Launch } from './api.ts';

interface Window {
  show: () => Promise<void>;
  post: (launch: Launch) => void;
}

/** The part of the application that outlives the page. It shows the page's window, and passes links to the page. */
export class Background {
  #isConnected = false;
  /** The latest link that has not reached the page. */
  #link?: string;
  #window: Window;

  constructor(window: Window, link?: string) {
    this.#window = window;
    this.#link = link;
  }

  /** Is called when the page is ready for links. */
  connect() {
    this.#isConnected = true;
    this.#deliver();
  }

  /** Is called when the page is loaded or reloaded. Until the new page calls `connect`, links have to wait. */
  disconnect() {
    this.#isConnected = false;
  }

  /** Is called when the user starts the application again, maybe by a link. */
  async launch(link?: string) {
    this.#link = link ?? this.#link;
    await this.#window.show();
    // When the page hears `foregrounded`, it may enter the user's default room. So don't send this if the user has
    // followed a link, which may lead elsewhere.
    if (this.#isConnected && !link) this.#window.post({ message: 'foregrounded' });
    this.#deliver();
  }

  #deliver() {
    if (!this.#isConnected || this.#link === undefined) return;
    this.#window.post({ message: 'launchArgs', url: this.#link });
    this.#link = undefined;
  }
}
