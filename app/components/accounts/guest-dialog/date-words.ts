import type { Locale } from 'date-fns';

const LANGUAGES = new Map<string | undefined, () => Promise<Locale>>([
  ['de-de', async () => (await import('date-fns/locale/de')).de],
  ['fr-fr', async () => (await import('date-fns/locale/fr')).fr],
  ['pt-pt', async () => (await import('date-fns/locale/pt')).pt],
]);

/** Loads the words for dates, such as "today", in this language. Without them, `date-fns` writes English. */
export async function loadDateWords(language?: string) {
  const load = LANGUAGES.get(language);
  return load && load();
}
