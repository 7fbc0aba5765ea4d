import type { Launch } from './api.ts';

interface Window {
  show: () => Promise<void>;
  post: (launch: Launch) => void;
}

/** Outlives the page, owns its window, and hands links to it. */
export class Background {
  #isConnected = false;
  /** The latest link that has not reached the page. */
  #link?: string;
  #window: Window;

  constructor(window: Window, link?: string) {
    this.#window = window;
    this.#link = link;
  }

  /** The page listens. */
  connect() {
    this.#isConnected = true;
    this.#deliver();
  }

  /** The page is gone, or loads anew. */
  disconnect() {
    this.#isConnected = false;
  }

  /** The user has started the application again. */
  async launch(link?: string) {
    this.#link = link ?? this.#link;
    await this.#window.show();
    // A link has a destination of its own.
    if (this.#isConnected && !link) this.#window.post({ message: 'foregrounded' });
    this.#deliver();
  }

  #deliver() {
    if (!this.#isConnected || this.#link === undefined) return;
    this.#window.post({ message: 'launchArgs', url: this.#link });
    this.#link = undefined;
  }
}
