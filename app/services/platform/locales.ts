import { clientReleasedLocales } from '../../lib/enums/index.ts';
import type { OrganisationData } from '../session/data.ts';
import type PlatformService from './index.ts';

const released: readonly string[] = clientReleasedLocales;
const LAST_RESORT = 'en-gb';

interface Choices {
  device: string[];
  /** The languages that the client has texts for. */
  supported: string[];
  stored?: string;
  override?: string;
  organisation?: Partial<Pick<OrganisationData, 'selected_locales' | 'default_locale' | 'enable_unreleased_locales'>>;
}

/**
 * Turns language codes into lower case. Skips codes that aren't strings, because a wrong value from the backend must
 * not stop the client's start.
 */
const lowerCase = (locales: unknown) =>
  (Array.isArray(locales) ? locales : []).flatMap((locale) => (typeof locale === 'string' ? locale.toLowerCase() : []));

/** Returns the languages in which the client looks for a text, beginning with the preferred language. */
export function chooseLocales({ device, supported, stored, override, organisation }: Choices): string[] {
  const isReleased = (locale: string) => released.includes(locale);
  const selected = lowerCase(organisation?.selected_locales);
  const personal = lowerCase([stored]);

  let chain: string[];
  if (selected.length > 0) {
    const own = [
      ...personal.filter((locale) => selected.includes(locale)),
      ...lowerCase([organisation?.default_locale]),
      ...selected,
    ];
    const allowed = organisation?.enable_unreleased_locales ? own : own.filter(isReleased);
    chain = [...lowerCase([override]), ...allowed, ...lowerCase([...device, LAST_RESORT])];
  } else {
    chain = lowerCase([override, ...personal, ...device, LAST_RESORT]).filter(isReleased);
  }
  return [...new Set(chain.filter((locale) => supported.includes(locale)))];
}

export function refreshLocale(platform: PlatformService, useStored: boolean) {
  const { deviceLocales, intl, logger, session, storage } = platform;
  const organisation = useStored ? session.read('organisation') : undefined;
  const stored = useStored ? storage.locale : undefined;
  const override = useStored ? storage.localeOverride : undefined;
  const locales = chooseLocales({ device: deviceLocales, supported: intl.locales, stored, override, organisation });
  intl.setLocale(locales);
  logger.info('set locales', {
    deviceLocales,
    locales,
    orgDefaultLocale: organisation?.default_locale,
    orgSelectedLocales: organisation?.selected_locales,
    storageInternalSettingsLocale: override,
    storageLocale: stored,
    supportedLocales: intl.locales,
  });
}
