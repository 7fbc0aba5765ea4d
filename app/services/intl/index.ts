import BaseIntlService from 'ember-intl/services/intl';
import type Owner from '@ember/owner';
import type { SafeString } from '@ember/template';
import { tracked } from '@glimmer/tracking';
import Logger from '../../lib/logger/index.ts';
import type { TextArguments, TextKey } from '../../lib/texts.ts';

type Catalogue = Record<string, Record<string, string>>;

const FILES = import.meta.glob<Catalogue>('../../../translations/*.json', { import: 'default' });
const catalogues = new Map(Object.entries(FILES).map(([path, load]) => [path.replace(/^.*\/|\.json$/g, ''), load]));

const normalise = (locale: string) => locale.replaceAll('_', '-').toLowerCase();

/**
 * The texts of the client. The first screen waits only for the language in use (`ready`). The client loads the other
 * languages later.
 */
export default class IntlService extends BaseIntlService {
  logger = Logger.create(this);

  @tracked private chain = ['en-us'];

  #loads = new Map<string, Promise<void>>();

  /** Settles when the texts of the chosen language are loaded. */
  ready: Promise<void> = Promise.resolve();

  constructor(owner: Owner) {
    super(owner);
    super.setLocale(this.chain);
    // This is the only text that the client has when no language could be loaded.
    const error_notification = 'Something went wrong. Check your internet connection.';
    this.addTranslations('en-us', { routes_error: { error_notification } });
  }

  /** The languages in use, the preferred one first. */
  get locale() {
    return this.chain;
  }

  override get primaryLocale() {
    return this.chain[0];
  }

  override get locales() {
    return [...catalogues.keys()];
  }

  override setLocale(locale: string | string[]) {
    const chain = [locale].flat().map(normalise);
    if (chain.join() !== this.chain.join()) this.chain = chain;
    this.ready = this.loadFor(chain).then(() => {
      // The user may have chosen another language while this one was loading.
      if (this.chain.join() === chain.join() && !this.isDestroying) super.setLocale(chain);
    });
    // If no language can be loaded, the callers that wait for `ready` handle this failure. This line only keeps the
    // browser from reporting it as unhandled when nobody waits.
    this.ready.catch(() => {});
  }

  async loadAll() {
    await Promise.all(this.locales.map((id) => this.load(id)));
  }

  override t(key: TextKey, options: TextArguments & { htmlSafe: true }): SafeString;
  override t(key: TextKey, options?: TextArguments): string;
  override t(key: TextKey, options: TextArguments = {}): string | SafeString {
    return super.t(key, this.formatNumbers(key, options) as Parameters<BaseIntlService['t']>[1]);
  }

  /**
   * Loads the texts of the first language in the list. The next language is loaded only when this fails, because no
   * language lacks any text.
   */
  private async loadFor(chain: string[]) {
    const [first = '', ...others] = chain;
    try {
      await this.load(first);
    } catch (error) {
      if (others.length === 0) throw error;
      await this.loadFor(others);
    }
  }

  private load(id: string) {
    let load = this.#loads.get(id);
    if (!load) {
      const fetchCatalogue = catalogues.get(id);
      load = fetchCatalogue ? fetchCatalogue().then((texts) => this.addTranslations(id, texts)) : Promise.resolve();
      // Forget a failed download, so that the client tries again when it needs this language the next time.
      load.catch((error: unknown) => {
        this.#loads.delete(id);
        this.logger.warn('a language could not be loaded', { id, error });
      });
      this.#loads.set(id, load);
    }
    return load;
  }

  /** Writes numbers as the language does (1,000). Plurals and selects need the number itself. */
  private formatNumbers(key: string, options: TextArguments): TextArguments {
    const numbers = Object.entries(options).filter((entry): entry is [string, number] => typeof entry[1] === 'number');
    if (numbers.length === 0) return options;
    const text = this.chain.map((id) => this.getTranslation(key, id)).find(Boolean) ?? '';
    const plain = numbers.filter(([name]) => !new RegExp(`\\{\\s*${name}\\s*,`).test(text));
    return { ...options, ...Object.fromEntries(plain.map(([name, value]) => [name, this.formatNumber(value)])) };
  }
}
