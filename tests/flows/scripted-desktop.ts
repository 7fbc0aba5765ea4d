import type { Page } from '@playwright/test';

/** The host's answers. The keys are names of wishes, such as `mediaServer.start`. */
type Answers = Record<string, () => unknown>;

/** Gives the page the host object of a desktop application that only does what `answers` says. */
export async function playDesktop(page: Page, answers: Answers = {}) {
  await page.exposeFunction('askHost', (wish: string) => answers[wish]?.());
  await page.addInitScript((wishes) => {
    const info = { system: 'linux', release: '6.1', architecture: 'x64', environment: {}, modules: [], packaged: true };
    // The client waits for its texts and its secrets when it starts, so these calls must end.
    const texts = {
      read: (key: string) => Promise.resolve(localStorage.getItem(`host:${key}`)),
      write: (key: string, text: string) => Promise.resolve(localStorage.setItem(`host:${key}`, text)),
      remove: (key: string) => Promise.resolve(localStorage.removeItem(`host:${key}`)),
    };
    const secrets = {
      get: () => Promise.resolve(null),
      set: () => Promise.resolve(false),
      remove: () => Promise.resolve(),
    };
    const { askHost } = globalThis as unknown as { askHost: (wish: string) => Promise<unknown> };
    const answered: Record<string, Record<string, () => Promise<unknown>>> = {};
    for (const wish of wishes) {
      const [group = '', name = ''] = wish.split('.');
      (answered[group] ??= {})[name] = () => askHost(wish);
    }
    const silent: object = new Proxy(() => {}, { get: () => silent, apply: () => new Promise(() => {}) });
    const silentBut = (own: object) => new Proxy(own, { get: (_, name) => Reflect.get(own, name) ?? silent });
    // The client needs these facts to register with the backend, so these calls must end, too.
    const system = silentBut({ addresses: () => Promise.resolve([]), facts: () => Promise.resolve({}) });
    const duruHost = silentBut({ shell: 'electron', info, secrets, system, texts, ...answered });
    Object.assign(globalThis, { duruHost });
  }, Object.keys(answers));
}
