/**
 * Lets a page call the host, the program that controls the browser. The page gets an object with functions, and the
 * host answers their calls.
 */
import { randomUUID } from 'node:crypto';
import { readFileSync } from 'node:fs';
import type { HostEvents } from './api.ts';
import type { Message, Pipe } from './pipe.ts';

const SCRIPT = readFileSync(new URL('host-in-page.js', import.meta.url), 'utf8');

type Wish = (...args: any[]) => unknown;

/** The context in which a page's scripts run. A later page can get the same `id`, but never the same `uniqueId`. */
interface Context {
  id: number;
  uniqueId: string;
  origin: string;
}

export class Bridge<Events extends object = HostEvents> {
  #channel = `duru-${randomUUID()}`;
  #page: Context | undefined; // the host answers only calls from this context
  #pipe: Pipe;
  #session: string;
  #target: string;
  #origin: string;
  /** Is called when the page asks for the path of a file that the user has chosen or dropped. */
  chosen: (path: string) => Promise<void> = async () => {};

  constructor(pipe: Pipe, { session, target, origin }: { session: string; target: string; origin: string }) {
    this.#pipe = pipe;
    this.#session = session;
    this.#target = target;
    this.#origin = origin;
  }

  /**
   * Gives the page its host object, and answers its calls. `api` holds the functions that the page can call, in groups.
   */
  async open(api: object, info: object, shell = 'electron') {
    const wishes = new Map<string, Wish>(
      Object.entries(api).flatMap(([group, members]) =>
        Object.entries(members).map(([name, wish]): [string, Wish] => [`${group}.${name}`, wish as Wish]),
      ),
    );
    wishes.set('pathOf', (id: number) => this.#pathOf(id));

    this.#pipe.listen((message) => {
      if (message.sessionId !== this.#session) return;
      if (message.method === 'Runtime.executionContextCreated') this.#remember(message);
      if (message.method === 'Runtime.executionContextsCleared') this.#page = undefined;
      if (message.method === 'Runtime.bindingCalled') void this.#answer(message, wishes);
    });

    const known = {
      channel: this.#channel,
      origin: this.#origin,
      info,
      shell,
      wishes: [...wishes.keys()].filter((wish) => wish.includes('.')),
    };
    // Send all commands without waiting for answers. A new window answers nothing until it is allowed to run, and then
    // its first script would run before a later command.
    await Promise.all([
      this.#send('Page.enable'),
      this.#send('Runtime.addBinding', { name: this.#channel }),
      this.#send('Page.addScriptToEvaluateOnNewDocument', {
        source: `(() => { ${SCRIPT} giveHost(${JSON.stringify(known)}); })()`,
      }),
      this.#send('Runtime.enable'),
    ]);
  }

  raise<Name extends keyof Events>(name: Name, data: Events[Name]) {
    return this.#inPage(`raise(${JSON.stringify(name)}, ${JSON.stringify(data)})`);
  }

  #remember({ params: { context } }: Message) {
    const { frameId, isDefault } = context.auxData;
    // Only scripts in the page's main frame may call the host. The id of this frame is the same as that of the page's
    // target.
    if (frameId === this.#target && isDefault) this.#page = context.origin === this.#origin ? context : undefined;
  }

  async #answer({ params: { name, payload, executionContextId } }: Message, wishes: Map<string, Wish>) {
    const page = this.#page;
    if (name !== this.#channel || executionContextId !== page?.id) return;
    const { id, wish, args } = JSON.parse(payload);
    const answer: { id: number; result?: unknown; error?: string } = { id };
    try {
      const run = wishes.get(wish);
      if (!run) throw new Error(`unknown wish ${wish}`);
      answer.result = await run(...args);
    } catch (error) {
      // A failed request says only "fetch failed". Its cause tells whether the network or a certificate is to blame.
      const { cause, message } = error as Error & { cause?: { code?: string; message: string } };
      answer.error = cause ? `${message}: ${cause.code ?? cause.message}` : message;
    }
    // Answer only the page that has asked. A page that was loaded since then counts its calls from 1 again, and would
    // take this answer for one of its own.
    await this.#inPage(`answer(${JSON.stringify(answer)})`, page);
  }

  /** Asks the browser for the path of a file that the user has chosen or dropped, so the page can't invent one. */
  async #pathOf(id: number): Promise<string> {
    const { result } = await this.#inPage(`file(${Number(id)})`);
    const { path } = await this.#send('DOM.getFileInfo', { objectId: result.objectId });
    if (!path) throw new Error('this file is not on the disk');
    await this.chosen(path);
    return path;
  }

  async #inPage(expression: string, page = this.#page) {
    if (page === undefined) return;
    return this.#send('Runtime.evaluate', {
      expression: `globalThis[${JSON.stringify(this.#channel)}].${expression}`,
      uniqueContextId: page.uniqueId,
    }).catch(() => {}); // the page is gone, and needs no answers or events any more
  }

  #send(method: string, params: object = {}) {
    return this.#pipe.send(method, params, this.#session);
  }
}
