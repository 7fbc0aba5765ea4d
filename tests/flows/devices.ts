import { appendFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { PackagedAppEvents } from '../../shells/packaged/api.ts';
import type { PhoneEvents } from '../../shells/phone/api.ts';
import type { Order, Rule } from '../../shells/scripted/script.ts';
import { test as base, type Desktop } from './desktop.ts';

/** A device with the phone's application or the packaged application. Programs in `shells` simulate the native half. */
export class Device<Name extends string, Events> {
  constructor(
    private desktop: Desktop,
    private application: '--phone' | '--packaged',
  ) {}

  /** Starts the client on the device and resolves with its page. */
  start(name: Name, ...args: string[]) {
    return this.desktop.start({ args: [this.application, ...args], env: { DURU_DEVICE: name } });
  }

  /** Simulates a user who starts the application while it already runs. */
  startAgain(...args: string[]) {
    return this.desktop.launch({ args: [this.application, ...args] }).exited;
  }

  /** Sets what the native half does from now on. The keys are the names of the client's wishes. */
  async rule(rules: Record<string, Rule>) {
    await writeFile(join(this.desktop.folder, 'scripts', 'host.json'), JSON.stringify(rules));
  }

  async order(order: Order) {
    await appendFile(join(this.desktop.folder, 'scripts', 'host.orders'), `${JSON.stringify(order)}\n`);
  }

  raise<Event extends keyof Events & string>(name: Event, data: Events[Event]) {
    return this.order({ raise: name, data });
  }

  /** Resolves with the arguments of each call of this wish. */
  async calls(wish: string): Promise<unknown[][]> {
    const calls = (await this.desktop.calls('host')) as unknown as { wish: string; args: unknown[] }[];
    return calls.filter((call) => call.wish === wish).map(({ args }) => args);
  }
}

interface Fixtures {
  phone: Device<'android' | 'tablet' | 'iphone' | 'ipad', PhoneEvents>;
  chromebook: Device<'chromebook' | 'old-chromebook' | 'windows', PackagedAppEvents>;
}

export const test = base.extend<Fixtures>({
  phone: async ({ desktop }, use) => use(new Device(desktop, '--phone')),
  chromebook: async ({ desktop }, use) => use(new Device(desktop, '--packaged')),
});

export * from './desktop.ts';
