import { setTimeout as wait } from 'node:timers/promises';
import { Refusal } from './reply.ts';

export interface Fault {
  /** The beginning of a path, with or without its method: "rooms", "POST users/sign_in". */
  path: string;
  /** The wait before the answer, in ms. */
  delay?: number;
  /** Leaves the request without an answer for ever. */
  hang?: boolean;
  status?: number;
  body?: object;
}

/** Makes chosen requests fail, wait or hang. */
export class Faults {
  #faults: Fault[] = [];

  set(...faults: Fault[]) {
    this.#faults = faults;
  }

  async apply(method: string, path: string) {
    const fault = this.#faults.find((one) => path.startsWith(one.path) || `${method} ${path}`.startsWith(one.path));
    if (!fault) return;
    if (fault.hang) await new Promise(() => {});
    if (fault.delay) await wait(fault.delay);
    if (fault.status) throw new Refusal(fault.status, fault.body);
  }
}
