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

/** A toast on its way through the list: shown, closed, gone. */
export class ListedToast {
  @tracked closed = false;

  constructor(readonly toast: Toast) {}
}

/** The toasts of the moment, in the order of their arrival. */
export class ToastList {
  @tracked entries: ListedToast[] = [];

  add(toast: Toast) {
    this.entries = [...this.entries, new ListedToast(toast)];
  }

  close = (entry: ListedToast) => {
    if (entry.closed) return;
    entry.closed = true;
    window.setTimeout(() => (this.entries = this.entries.filter((other) => other !== entry)), FADE);
  };
}
