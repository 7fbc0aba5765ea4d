/** All languages of the client, each by its own name. */
export const ClientLocalesMap = {
  'en-gb': 'English (UK)',
  'en-us': 'English (US)',
  'de-de': 'Deutsch (DE)',
  'pt-pt': 'Português (PT)',
  'fr-fr': 'Française (FR)',
} as const;
export type ClientLocale = keyof typeof ClientLocalesMap;

/**
 * The languages whose texts are released. The others are meant only for organisations that allow unreleased languages.
 */
export const clientReleasedLocales = ['en-gb', 'en-us'] as const satisfies ClientLocale[];

export function isClientLocale(locale: string): asserts locale is ClientLocale {
  if (!Object.hasOwn(ClientLocalesMap, locale)) throw new Error('Using locale not supported by the client!');
}
