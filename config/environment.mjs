function replacedValues() {
  try {
    return JSON.parse(process.env.DURU_CONFIG || '{}');
  } catch (error) {
    throw new Error(`The variable DURU_CONFIG holds no JSON: ${error.message}`, { cause: error });
  }
}

/**
 * Returns the build configuration, which the page holds in a `meta` element. The environment variable `DURU_CONFIG`
 * (JSON) replaces single values in it.
 */
export default function environment(mode) {
  const production = mode === 'production';
  // Read the variable on each call, because the applications first look for a backend and set it then.
  const developmentBackend = process.env.DURU_BACKEND ?? 'http://127.0.0.1:3000';
  return {
    modulePrefix: 'duru',
    podModulePrefix: 'duru',
    environment: mode,
    locationType: 'history',
    appVersion: '1.0.0',
    appBuild: process.env.DURU_BUILD ?? (production ? 'local' : 'development'),
    apiNamespace: 'api/v1',
    initialBackend: undefined,
    defaultBackends: [
      {
        name: 'Development',
        url: developmentBackend,
        portal: developmentBackend,
        relay: developmentBackend,
        sync: developmentBackend,
        wildcardCert: false,
      },
    ],
    primaryDomain: 'duru.example',
    alternativeDomain: 'duru-web.example',
    hardwareKey: 'duru:hardware_id',
    sessionKey: 'duru:session',
    storageKey: 'duru:storage',
    licencePage: `${developmentBackend}/eula`,
    surveySite: developmentBackend,
    videoLibrarySite: `${developmentBackend}/catalogue/videos`,
    videoLibraryOnlineSite: `${developmentBackend}/catalogue/online-videos`,
    wellbeingSite: `${developmentBackend}/catalogue/wellbeing`,
    // The ids under which the browser's extension is published, for Chrome and for Edge.
    extensionOrigins: [
      'chrome-extension://kpdjmbiefanhgolckpdjmbiefanhgolc',
      'chrome-extension://ebnlaogcmjhfdikpebnlaogcmjhfdikp',
    ],
    onboardingVersion: 1,
    playContentOnboardingVersion: 1,
    ...replacedValues(),
  };
}

/**
 * The build configuration for applications that can set up new boxes. It holds the password of new boxes. The page of a
 * web server doesn't get it, because any visitor could read it there.
 */
export const withBoxPassword = (mode) => ({ defaultWebconsolePassword: 'p!x!opr!t', ...environment(mode) });

/** The content of the page's meta element: JSON, URI-encoded. */
export function encode(record) {
  return encodeURIComponent(JSON.stringify(record));
}

/** Returns a built page with this build configuration in place of its own. */
export function configure(page, record) {
  return page.replace(/(<meta name="duru\/config\/environment" content=")[^"]*/, `$1${encode(record)}`);
}
