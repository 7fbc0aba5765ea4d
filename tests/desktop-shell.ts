import type { DesktopFace, HostInfo } from '../shells/desktop/face.ts';

/** The host object of a desktop application whose host never answers, except for what `answers` holds. */
export function desktopShell(info: Partial<HostInfo> = {}, answers: Partial<DesktopFace> = {}): DesktopFace {
  const silent: object = new Proxy(() => {}, { get: () => silent, apply: () => new Promise(() => {}) });
  const known = {
    shell: 'electron',
    info: { system: 'linux', release: '', architecture: 'x64', environment: {}, packaged: true, ...info },
    on: () => () => {},
    ...answers,
  };
  return new Proxy(known, {
    get: (own, name) => (Reflect.get(own, name) as unknown) ?? silent,
  }) as unknown as DesktopFace;
}
