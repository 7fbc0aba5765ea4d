import Logger from '../lib/logger/index.ts';

export interface BackendEntry {
  name: string;
  url: string;
  portal: string;
  relay: string;
  sync: string;
  /** Boxes behind this backend carry certificates for their wildcard host name. */
  wildcardCert: boolean;
}

/** What the build wrote into the page; every value is fixed for the whole run. */
export interface BuildConfiguration {
  modulePrefix: string;
  podModulePrefix: string;
  environment: string;
  locationType: 'history' | 'hash' | 'none';
  appVersion: string;
  appBuild: string;
  apiNamespace: string;
  initialBackend?: string;
  defaultBackends: [BackendEntry, ...BackendEntry[]];
  primaryDomain: string;
  alternativeDomain: string;
  hardwareKey: string;
  sessionKey: string;
  storageKey: string;
  onboardingVersion: number;
  playContentOnboardingVersion: number;
  /** The text that users agree to. */
  licencePage: string;
  /** The site of the surveys that the backend names. */
  surveySite: string;
  /** Where teachers find and choose the videos of the outside video library: its main site, and its player's. */
  videoLibrarySite: string;
  videoLibraryOnlineSite: string;
  /** What the outside wellbeing service offers to teachers. */
  wellbeingSite: string;
  /** The browser extensions that may steer the desktop application, as browsers name their origins. */
  extensionOrigins: string[];
  /** The password of a new box, for its network and its console. Undefined where no box can be set up. */
  defaultWebconsolePassword?: string;
  /** Host and port of a server that tells a client its public address; without one only local addresses are tried. */
  stunServer?: string;
}

const ELEMENT = 'duru/config/environment';

const isConfiguration = (record: unknown): record is BuildConfiguration =>
  Array.isArray((record as Partial<BuildConfiguration> | null)?.defaultBackends);

export function readConfiguration(page: Document): BuildConfiguration {
  const content = page.querySelector<HTMLMetaElement>(`meta[name="${ELEMENT}"]`)?.content;
  try {
    const record: unknown = JSON.parse(decodeURIComponent(content ?? ''));
    if (isConfiguration(record)) return record;
  } catch {
    // The error below covers this case, too.
  }
  throw new Error(`Could not read config from meta tag with name "${ELEMENT}".`);
}

/** Without its configuration no screen can be drawn, so the failure is written straight into the page. */
function readOrTell(): BuildConfiguration {
  try {
    return readConfiguration(document);
  } catch (error) {
    const notice = document.createElement('p');
    notice.setAttribute('role', 'alert');
    notice.style.cssText = 'margin: 20vh auto; max-width: 40em; padding: 0 24px; font: 18px/1.5 system-ui, sans-serif';
    notice.textContent = (error as Error).message;
    document.body.replaceChildren(notice);
    throw error;
  }
}

const config = readOrTell();

Logger.addContext('appBuild', config.appBuild);
Logger.addContext('appVersion', config.appVersion);
Logger.addContext('initialBackend', config.initialBackend);

/** Where people get the application for their device. */
export const DOWNLOAD_PAGE = `https://${config.primaryDomain}/download`;

/** Where people get the browser's extension. */
export const EXTENSION_PAGE = `https://${config.primaryDomain}/extension`;

export default config;
