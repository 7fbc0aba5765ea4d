import type { DesktopFace } from '../../../../../../shells/desktop/face.ts';
import { EncryptedStore, type SecretStore } from '../../../../../lib/device-storage/secret-store.ts';

/** The credential store of the system. Where there is none, secrets are encrypted like in a browser. */
export class CredentialStore implements SecretStore {
  #system: DesktopFace['secrets'];
  #encrypted = new EncryptedStore();

  constructor({ secrets }: DesktopFace) {
    this.#system = secrets;
  }

  async get(name: string) {
    return (await this.#system.get(name)) ?? this.#encrypted.get(name);
  }

  async set(name: string, text: string) {
    if (await this.#system.set(name, text)) await this.#encrypted.delete(name);
    else await this.#encrypted.set(name, text);
  }

  async delete(name: string) {
    await Promise.all([this.#system.remove(name), this.#encrypted.delete(name)]);
  }
}
