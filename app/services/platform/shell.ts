/** What the client runs in: the phone shell, the desktop shell, the packaged browser app or a plain browser page. */
export type Wrapper = 'capacitor' | 'electron' | 'chrome' | 'browser';

export interface DesktopHost {
  shell: 'electron';
  info: {
    architecture: string;
    environment: Record<string, string | undefined>;
    packaged: boolean;
  };
}

export interface PhoneHost {
  shell: 'capacitor';
}

export interface PackagedAppHost {
  shell: 'chrome';
}

export type Host = DesktopHost | PhoneHost | PackagedAppHost;

declare global {
  /** Put into the page by the shell around it, before the client starts. A plain browser has none. */
  var duruHost: Host | undefined;
}

export function detectShell(): Wrapper {
  return globalThis.duruHost?.shell ?? 'browser';
}
