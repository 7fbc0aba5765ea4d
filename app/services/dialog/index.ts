import { registerDestructor } from '@ember/destroyable';
import type { SafeString } from '@ember/template';
import { tracked } from '@glimmer/tracking';
import DuruService from '../../lib/bases/duru-service.ts';

interface ConfirmOptions {
  heading?: string;
  body?: string | SafeString;
  confirmLabel?: string;
  cancelLabel?: string;
  dismissable?: boolean;
  theme?: 'white';
  /** The component that asks. When it is destroyed, the answer is no: the next user must not find the question. */
  askedBy?: object;
}

interface ConfirmRecord extends ConfirmOptions {
  onConfirm: () => Promise<unknown>;
  onCancel: () => Promise<unknown>;
}

/** Asks the user a question from anywhere, and waits for the answer. */
export default class DialogService extends DuruService {
  /** The questions that wait for an answer, oldest first. */
  @tracked confirmDialogs: ConfirmRecord[] = [];

  /** Asks the question, runs the operation that the user chooses, and settles with its result or its failure. */
  confirm<Result>(
    onConfirm: () => Result,
    onCancel: () => Result,
    options: ConfirmOptions = {},
  ): Promise<Awaited<Result>> {
    return new Promise((resolve) => {
      const answer = (operation: () => Result) => async () => {
        this.confirmDialogs = this.confirmDialogs.filter((other) => other !== record);
        const result = (async (): Promise<Awaited<Result>> => await operation())();
        resolve(result);
        await Promise.allSettled([result]);
      };
      const record: ConfirmRecord = { ...options, onConfirm: answer(onConfirm), onCancel: answer(onCancel) };
      this.confirmDialogs = [...this.confirmDialogs, record];
      if (!options.askedBy) return;
      registerDestructor(options.askedBy, () => {
        if (this.confirmDialogs.includes(record)) void record.onCancel();
      });
    });
  }
}
