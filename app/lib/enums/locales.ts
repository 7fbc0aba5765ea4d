/** All languages of the client, each by its own name. */
export const ClientLocalesMap = {
  'en-gb': 'English (UK)',
  'en-us': 'English (US)',
  'de-de': 'Deutsch (DE)',
  'pt-pt': 'Português (PT)',
  'fr-fr': 'Française (FR)',
} as const;
export type ClientLocale = keyof typeof ClientLocalesMap;

/** The released languages. An organisation can also allow its users the others. */
export const clientReleasedLocales = ['en-gb', 'en-us'] as const satisfies ClientLocale[];

export function isClientLocale(locale: string): asserts locale is ClientLocale {
  if (!Object.hasOwn(ClientLocalesMap, locale)) throw new Error('Using locale not supported by the client!');
}
