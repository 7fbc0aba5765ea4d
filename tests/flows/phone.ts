import { appendFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Order, Rule } from '../../shells/scripted/script.ts';
import type { PhoneEvents } from '../../shells/phone/face.ts';
import { test as base, type Desktop } from './desktop.ts';

/** A phone or tablet, or the packaged application, whose native half a script plays. */
export class Device {
  constructor(private desktop: Desktop) {}

  /** Starts the client in it and gives its page. */
  start(name: 'android' | 'tablet' | 'iphone' | 'ipad', ...args: string[]) {
    return this.desktop.start({ args: ['--phone', ...args], env: { DURU_DEVICE: name } });
  }

  /** What the native half does from now on, by wish. */
  async rule(rules: Record<string, Rule>) {
    await writeFile(join(this.desktop.folder, 'scripts', 'host.json'), JSON.stringify(rules));
  }

  async order(order: Order) {
    await appendFile(join(this.desktop.folder, 'scripts', 'host.orders'), `${JSON.stringify(order)}\n`);
  }

  raise<Name extends keyof PhoneEvents>(name: Name, data: PhoneEvents[Name]) {
    return this.order({ raise: name, data });
  }

  /** The arguments of each call of this wish. */
  async calls(wish: string): Promise<unknown[][]> {
    const calls = (await this.desktop.calls('host')) as unknown as { wish: string; args: unknown[] }[];
    return calls.filter((call) => call.wish === wish).map(({ args }) => args);
  }
}

export const test = base.extend<{ phone: Device }>({
  phone: async ({ desktop }, use) => use(new Device(desktop)),
});

export * from './desktop.ts';
