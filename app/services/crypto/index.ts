import { service } from '@ember/service';
import DuruService from '../../lib/bases/duru-service.ts';
import type SessionService from '../session/index.ts';
import { deletePrivateKey, loadPrivateKey, savePrivateKey } from './key-store.ts';

// The length of the keys in bits. Boxes and the backend accept no other length.
const MODULUS_LENGTH = 1024;
const ALGORITHM = { name: 'RSASSA-PKCS1-v1_5', hash: 'SHA-256' };

interface KeyPair {
  created: string;
  publicKey: CryptoKey;
  privateKey: CryptoKey;
}

/** Tells whether a key pair is younger than a month. The client replaces older ones. */
function isFresh({ created }: KeyPair) {
  const oldest = new Date();
  oldest.setMonth(oldest.getMonth() - 1);
  return new Date(created) > oldest;
}

function toPem(der: ArrayBuffer) {
  const base64 = btoa(String.fromCharCode(...new Uint8Array(der)));
  return `-----BEGIN PUBLIC KEY-----\n${base64.match(/.{1,64}/g)?.join('\n')}\n-----END PUBLIC KEY-----\n`;
}

/**
 * Keeps the key pair of this client's identity. The backend issues the identity for the public key. With the private
 * key, the client proves to boxes that the identity is its own.
 */
export default class CryptoService extends DuruService {
  @service declare session: SessionService;

  keyPair: KeyPair | null = null;

  #loading?: Promise<void>;
  /**
   * Increases with each sign-out. If it has increased while a key pair was being created, the key pair isn't kept,
   * because it was meant for the user who has left.
   */
  #generation = 0;

  /**
   * Creates a key pair if there is none, if it is too old, or if `force` is true. Resolves with true when it has
   * created one, and never rejects.
   */
  async generateKeyPair(force = false): Promise<boolean> {
    const generation = this.#generation;
    try {
      await this.load();
      if (!force && this.keyPair && isFresh(this.keyPair)) {
        this.logger.info('using existing key pair');
        return false;
      }
      this.logger.info('generating new key pair');
      const keys = await crypto.subtle.generateKey(
        { ...ALGORITHM, modulusLength: MODULUS_LENGTH, publicExponent: new Uint8Array([1, 0, 1]) },
        false,
        ['sign', 'verify'],
      );
      const publicJwk = await crypto.subtle.exportKey('jwk', keys.publicKey);
      if (generation !== this.#generation) return false;
      const created = new Date().toISOString();
      await savePrivateKey(keys.privateKey).catch((error: unknown) => {
        this.logger.warn('the private key could not be stored', { error });
      });
      if (generation !== this.#generation) {
        await this.deletePrivateKey();
        return false;
      }
      this.session.write('keyPair', { created, public: publicJwk });
      this.keyPair = { created, ...keys };
      this.logger.info('generated new key pair');
      return true;
    } catch (error) {
      this.logger.error('error when generating key pair', { error });
      return false;
    }
  }

  async exportPublicPem() {
    if (this.keyPair) return toPem(await crypto.subtle.exportKey('spki', this.keyPair.publicKey));
    this.logger.warn('could not retrieve public key');
    return null;
  }

  async sign(bytes: BufferSource) {
    await this.load();
    if (!this.keyPair) {
      this.logger.error('could not retrieve key pair');
      throw new Error('no key pair');
    }
    return crypto.subtle.sign(ALGORITHM.name, this.keyPair.privateKey, bytes);
  }

  async clear() {
    this.#generation += 1;
    this.keyPair = null;
    this.#loading = Promise.resolve();
    this.session.write('keyPair', undefined);
    await this.deletePrivateKey();
  }

  private async deletePrivateKey() {
    await deletePrivateKey().catch((error: unknown) => {
      this.logger.warn('the stored private key could not be deleted', { error });
    });
  }

  private load() {
    return (this.#loading ??= this.restore().catch((error: unknown) => {
      this.logger.warn('the stored key pair could not be read', { error });
    }));
  }

  private async restore() {
    const stored = this.session.read('keyPair');
    if (!stored) return;
    const { created, public: publicJwk, private: exposed } = stored;
    if (exposed) {
      await savePrivateKey(await crypto.subtle.importKey('jwk', exposed, ALGORITHM, false, ['sign']));
      this.session.write('keyPair', { created, public: publicJwk });
    }
    const privateKey = await loadPrivateKey();
    if (!privateKey) return;
    const publicKey = await crypto.subtle.importKey('jwk', publicJwk, ALGORITHM, true, ['verify']);
    this.keyPair = { created, publicKey, privateKey };
  }
}
