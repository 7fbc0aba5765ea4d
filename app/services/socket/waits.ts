import { later, cancel } from '@ember/runloop';
import type { SocketEvents } from './state.ts';
import RoomViews from './views.ts';
import type { DisplayRecord } from './wire.ts';

/** How long a box may take to move its displays. */
const TRANSFER_PATIENCE = 30_000;

type Verdict<Value> = { succeed: Value } | { fail: Error } | 'retry';
type Test = (display: DisplayRecord) => boolean;

/** Promises that settle when a push shows how a request has turned out. They outlive the link. */
export default class Waits extends RoomViews {
  waitForEventCondition<Value>(event: keyof SocketEvents, check: () => Verdict<Value>): Promise<Value> {
    return new Promise((resolve, reject) => {
      const evaluate = () => {
        const verdict = check();
        if (verdict === 'retry') return;
        this.off(event, evaluate);
        if ('fail' in verdict) reject(verdict.fail);
        else resolve(verdict.succeed);
      };
      this.on(event, evaluate);
      evaluate();
    });
  }

  waitForDisplayCondition<Value>(check: () => Verdict<Value>) {
    return this.waitForEventCondition('display_list', check);
  }

  waitForStreamDisplayProperty(deviceId: string, test: Test, reason: string) {
    return this.waitForRecord(() => this.getDeviceDisplay(deviceId), test, reason);
  }

  waitForVideoDisplayProperty(displayId: string, test: Test, reason: string) {
    return this.waitForRecord(() => this.getVideoDisplay(displayId), test, reason);
  }

  waitForWidgetDisplayProperty(displayId: string, test: Test, reason: string) {
    return this.waitForRecord(() => this.getWidgetDisplay(displayId), test, reason);
  }

  waitForStreamReady(deviceId: string) {
    return this.waitForStreamDisplayProperty(deviceId, (display) => this.displayReady(display), 'displayNotReady');
  }

  waitForStream(deviceId: string) {
    return this.waitForStreamDisplayProperty(deviceId, () => true, 'noDisplay');
  }

  waitForMyStream() {
    return this.id === null ? Promise.resolve(null) : this.waitForStreamReady(this.id);
  }

  /** What is put on a display while the box moves them would be lost. */
  readyToDisplay() {
    const { linkCount } = this;
    return new Promise<void>((resolve, reject) => {
      const check = (isLate = false) => {
        if (this.displayTransferring && !isLate) return;
        this.off('transferring', check);
        cancel(timer);
        // What was meant for one room must not appear in the next.
        if (linkCount !== this.linkCount) return reject(new Error('the link has gone'));
        if (!this.displayTransferring) return resolve();
        this.logger.warn('timed out waiting for box to stop transferring');
        reject(new Error('the box is still transferring displays'));
      };
      const timer = later(() => check(true), TRANSFER_PATIENCE);
      this.on('transferring', check);
      check();
    });
  }

  /** Boxes push the new list before they answer: what isn't there by then won't come. */
  private waitForRecord(find: () => DisplayRecord | null, test: Test, reason: string) {
    return this.waitForDisplayCondition<DisplayRecord>(() => {
      const display = find();
      if (display && test(display)) return { succeed: display };
      return display || this.displayTransferring ? 'retry' : { fail: new Error(reason) };
    });
  }
}
