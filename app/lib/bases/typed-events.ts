import { registerDestructor } from '@ember/destroyable';
import DuruService from './duru-service.ts';

type EventTable<Events> = { [Name in keyof Events]: unknown[] };

/**
 * Creates a base for services with events:
 * `class ClickService extends createTypedEvented<{ body_click: [Element] }>()`. `trigger` calls the handlers at once,
 * in the order in which they subscribed. A handler that subscribed twice is called once.
 */
export function createTypedEvented<Events extends EventTable<Events>>() {
  type Handler<Name extends keyof Events> = (...args: Events[Name]) => unknown;
  type Subscriptions = Map<Handler<never>, { once: boolean }>;

  return class TypedEvented extends DuruService {
    #handlers = new Map<keyof Events, Subscriptions>();

    on<Name extends keyof Events>(name: Name, handler: Handler<Name>) {
      this.#subscribe(name, handler, false);
    }

    one<Name extends keyof Events>(name: Name, handler: Handler<Name>) {
      this.#subscribe(name, handler, true);
    }

    off<Name extends keyof Events>(name: Name, handler: Handler<Name>) {
      this.#handlers.get(name)?.delete(handler);
    }

    /** Calls the handlers until the listener is destroyed: `socket.listen(this, { display_list: this.follow })`. */
    listen(listener: object, handlers: { [Name in keyof Events]?: Handler<Name> }) {
      const entries = Object.entries(handlers) as [keyof Events, Handler<keyof Events>][];
      for (const [name, handler] of entries) this.on(name, handler);
      registerDestructor(listener, () => {
        for (const [name, handler] of entries) this.off(name, handler);
      });
    }

    trigger<Name extends keyof Events>(name: Name, ...args: Events[Name]) {
      for (const [handler, { once }] of [...(this.#handlers.get(name) ?? [])]) {
        if (once) this.off(name, handler as Handler<Name>);
        try {
          (handler as Handler<Name>)(...args);
        } catch (error) {
          // The other handlers must still run when one has failed.
          this.logger.error(`a handler of "${String(name)}" failed`, { error });
        }
      }
    }

    #subscribe<Name extends keyof Events>(name: Name, handler: Handler<Name>, once: boolean) {
      const handlers: Subscriptions = this.#handlers.get(name) ?? new Map<Handler<never>, { once: boolean }>();
      if (!handlers.has(handler)) handlers.set(handler, { once });
      this.#handlers.set(name, handlers);
    }
  };
}
