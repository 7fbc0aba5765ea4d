import { setTimeout as wait } from 'node:timers/promises';
import { page, Refusal, Reply } from './reply.ts';

export interface Fault {
  /** The beginning of a path, with or without its method: "rooms", "POST users/sign_in". */
  path: string;
  /** The wait before the answer, in ms. */
  delay?: number;
  /** Leaves the request without an answer for ever. */
  hang?: boolean;
  /** Sends only the beginning of the answer, and never its end. */
  stops?: boolean;
  status?: number;
  body?: object;
  /** Answers with a page, as a proxy in front of the backend does. Unless it is "readable", the browser hides it. */
  page?: 'hidden' | 'readable';
}

function pageOfProxy({ page: kind, status = 200 }: Fault) {
  const reply = page('Please wait', '<p>We will be back soon.</p>');
  // With an empty header, no other site may read the page.
  const headers: Record<string, string> = kind === 'hidden' ? { 'Access-Control-Allow-Origin': '' } : {};
  return new Reply(reply.body, reply.type, status, headers);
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
    if (fault.stops) return new Reply('{', 'application/json', 200, { 'Content-Length': '2' });
    if (fault.page) return pageOfProxy(fault);
    if (fault.status) throw new Refusal(fault.status, fault.body);
  }
}
