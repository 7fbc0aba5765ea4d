import type { DesktopApi } from '../../../../../../shells/desktop/api.ts';
import { EncryptedStore, type SecretStore } from '../../../../../lib/device-storage/secret-store.ts';

/** The credential store of the system. Where there is none, secrets are encrypted like in a browser. */
export class CredentialStore implements SecretStore {
  #system: DesktopApi['secrets'];
  #encrypted = new EncryptedStore();

  constructor({ secrets }: DesktopApi) {
    this.#system = secrets;
  }

  /** What the system has not taken is newer than what it still has. */
  async get(name: string) {
    return (await this.#encrypted.get(name)) ?? (await this.#system.get(name)) ?? undefined;
  }

  async set(name: string, text: string) {
    if (await this.#system.set(name, text)) await this.#encrypted.delete(name);
    else await this.#encrypted.set(name, text);
  }

  async delete(name: string) {
    await Promise.all([this.#system.remove(name), this.#encrypted.delete(name)]);
  }
}
