import { tracked } from '@glimmer/tracking';

export interface NotificationAction {
  text: string;
  /** May complete later; a toast waits for it before it closes. */
  onClick: () => unknown;
  icon?: string;
}

export interface Toast {
  text: string;
  icon: string;
  actions: NotificationAction[];
  /** In ms; nothing or 0 keeps the toast until it is closed. */
  closeAfter: number | null;
  persistAfterTransition: boolean;
  showClose: boolean;
}

const FADE = 250;

/** A place in the list. A closed one fades out before it leaves. */
export class ListedToast {
  @tracked closed = false;
  @tracked toast: Toast;

  constructor(
    toast: Toast,
    /** It came while another screen was on its way, so it belongs to that screen. */
    public isAhead: boolean,
  ) {
    this.toast = toast;
  }
}

/** The toasts that are shown, in the order of their arrival. */
export class ToastList {
  @tracked entries: ListedToast[] = [];

  #isMoving = false;

  /** The same notice again takes the place of the first one, and its time starts anew. Returns its place in the list. */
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

  /** The next screen takes the toasts of the last one away. After a stopped move they may say why it was stopped. */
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
    window.setTimeout(() => (this.entries = this.entries.filter((other) => other !== entry)), FADE);
  };
}
