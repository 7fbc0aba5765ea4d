import type { DesktopApi } from '../../../../../../shells/desktop/api.ts';
import { join } from '../../../../../lib/device-storage/join.ts';
import { EncryptedStore, type SecretStore } from '../../../../../lib/device-storage/secret-store.ts';
import { tryParseJson } from '../../../../../lib/util/tryParseJson.ts';

/**
 * Encrypts secrets with a key that is in the credential store of the system. The secrets themselves are stored outside
 * of it, because some credential stores cut long texts.
 */
export class CredentialStore implements SecretStore {
  #system: DesktopApi['secrets'];
  #encrypted: EncryptedStore;

  constructor({ secrets }: DesktopApi) {
    this.#system = secrets;
    this.#encrypted = new EncryptedStore(secrets);
  }

  async get(name: string) {
    const [text, moving] = await Promise.all([this.#encrypted.get(name), this.#system.get(name).catch(() => null)]);
    // Earlier versions kept the whole secret in the credential store. If the text was cut there, it is no valid JSON.
    const earlier = moving === null ? null : tryParseJson(moving, null);
    if (earlier === null) return text;
    const whole = JSON.stringify(join(earlier, text && JSON.parse(text)));
    // Store the whole secret encrypted in the browser's database, and delete it from the system's credential store,
    // which may cut it. If this fails, for example on a full disk, the next call tries again.
    await this.#move(name, whole).catch(() => {});
    return whole;
  }

  async #move(name: string, text: string) {
    await this.#encrypted.set(name, text);
    if ((await this.#encrypted.get(name)) === text) await this.#system.remove(name);
  }

  set(name: string, text: string) {
    return this.#encrypted.set(name, text);
  }

  async delete(name: string) {
    await Promise.all([this.#system.remove(name), this.#encrypted.delete(name)]);
  }
}
