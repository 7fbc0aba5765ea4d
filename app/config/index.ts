import Logger from '../lib/logger/index.ts';

export interface BackendEntry {
  name: string;
  url: string;
  portal: string;
  relay: string;
  sync: string;
  /**
   * True when the boxes of this backend have host names with certificates, so that the client can open secure links to
   * the boxes.
   */
  wildcardCert: boolean;
}

/** The client's configuration, from a `meta` element of the page. It doesn't change while the client runs. */
interface BuildConfiguration {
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
  /** The address of the terms that users must accept. */
  licencePage: string;
  /** The site with the surveys. The client shows a survey only if it can reach this site. */
  surveySite: string;
  /** The page of the external video library on which teachers choose videos. Some organisations use another page. */
  videoLibrarySite: string;
  /** The page of the external video library for users without an organisation. Other users get another page. */
  videoLibraryOnlineSite: string;
  /** The website of the external wellbeing service. */
  wellbeingSite: string;
  /** The origins of the browser extensions that may control the desktop application. */
  extensionOrigins: string[];
  /**
   * The factory password of new boxes, for their Wi-Fi network and for the requests that set them up. The page of a web
   * server doesn't contain it, because any visitor could read it there.
   */
  defaultWebconsolePassword?: string;
  /** The host and port of a STUN server. It tells the client its public address for WebRTC connections. */
  stunServer?: string;
}

const ELEMENT = 'duru/config/environment';

const isConfiguration = (record: unknown): record is BuildConfiguration =>
  Array.isArray((record as Partial<BuildConfiguration> | null)?.defaultBackends);

function readConfiguration(page: Document): BuildConfiguration {
  const content = page.querySelector<HTMLMetaElement>(`meta[name="${ELEMENT}"]`)?.content;
  try {
    const record: unknown = JSON.parse(decodeURIComponent(content ?? ''));
    if (isConfiguration(record)) return record;
  } catch {
    // Go on to the error below, which reports an unreadable configuration like a missing one.
  }
  throw new Error(`Could not read config from meta tag with name "${ELEMENT}".`);
}

/**
 * Reads the configuration. Without it, the client can't show any screen, so this writes a failure directly into the
 * page.
 */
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

/** The page on which users find the application for their device. */
export const DOWNLOAD_PAGE = `https://${config.primaryDomain}/download`;

/** The page on which users find the browser's extension. */
export const EXTENSION_PAGE = `https://${config.primaryDomain}/extension`;

export default config;
