import { tracked } from '@glimmer/tracking';

export interface NotificationAction {
  text: string;
  /** Runs when the user presses the notice's button. Then a notice in the page closes, unless this has failed. */
  onClick: () => unknown;
  icon?: string;
}

export interface Toast {
  text: string;
  icon: string;
  actions: NotificationAction[];
  /** The toast closes by itself after this time in ms. Null and 0 mean that there is no time limit. */
  closeAfter: number | null;
  persistAfterTransition: boolean;
  showClose: boolean;
}

const FADE_MS = 250;

/** An entry in the list of toasts. A closed toast fades out before its entry is removed. */
export class ListedToast {
  @tracked closed = false;
  @tracked toast: Toast;

  constructor(
    toast: Toast,
    /** True when the toast was added while the next screen was loading. It belongs to that screen. */
    public isAhead: boolean,
  ) {
    this.toast = toast;
  }
}

/** The toasts that are shown, in the order of their arrival. */
export class ToastList {
  @tracked entries: ListedToast[] = [];

  #isMoving = false;

  /**
   * Adds a toast, and returns its entry. If the same notice is already shown, the new toast replaces it, and the time
   * starts anew.
   */
  add(toast: Toast) {
    const same = this.entries.find(
      ({ closed, toast: { icon, text } }) => !closed && icon === toast.icon && text === toast.text,
    );
    if (same) {
      same.toast = toast;
      same.isAhead = this.#isMoving;
      return same;
    }
    const entry = new ListedToast(toast, this.#isMoving);
    this.entries = [...this.entries, entry];
    return entry;
  }

  handleMove = () => {
    this.#isMoving = true;
  };

  /**
   * Closes the toasts of the last screen, except those with `persistAfterTransition`. If the transition was stopped,
   * all toasts stay, because they may say why.
   */
  handleMoveEnd = ({ isAborted }: { isAborted: boolean }) => {
    this.#isMoving = false;
    for (const entry of this.entries) {
      if (!isAborted && !entry.isAhead && !entry.toast.persistAfterTransition) this.close(entry);
      entry.isAhead = false;
    }
  };

  close = (entry: ListedToast) => {
    if (entry.closed) return;
    entry.closed = true;
    window.setTimeout(() => (this.entries = this.entries.filter((other) => other !== entry)), FADE_MS);
  };
}
