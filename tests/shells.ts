/*
 * Builds hosts for three kinds of shell, each with a few fixed facts over an object that takes any
 * other call without answering.
 */
import type { DesktopApi, HostInfo } from '../shells/desktop/api.ts';
import type { PackagedAppApi } from '../shells/packaged/api.ts';
import type { PhoneApi, PhoneInfo } from '../shells/phone/api.ts';

/** A host object whose methods never answer. */
function silentHost<Face>(known: object) {
  // Every property is this same proxy, so a chain of any depth can be called; the promise it
  // returns stays pending.
  const silent: object = new Proxy(() => {}, { get: () => silent, apply: () => new Promise(() => {}) });
  return new Proxy(
    { on: () => () => {}, ...known },
    {
      // Only null and undefined fall through to the silent proxy; a known false stays false.
      get: (own, name) => (Reflect.get(own, name) as unknown) ?? silent,
    },
  ) as Face;
}

export const desktopShell = (info: Partial<HostInfo>) =>
  silentHost<DesktopApi>({
    shell: 'electron',
    info: {
      system: 'linux',
      release: '',
      architecture: 'x64',
      environment: {},
      modules: [],
      packaged: true,
      portable: false,
      ...info,
    },
  });

export const phoneShell = (info: Partial<PhoneInfo>) =>
  silentHost<PhoneApi>({
    shell: 'capacitor',
    info: { system: 'android', model: 'Pixel 8', id: 'a phone', version: '14.0', ...info },
  });

export const packagedApp = () => silentHost<PackagedAppApi>({ shell: 'chrome' });
