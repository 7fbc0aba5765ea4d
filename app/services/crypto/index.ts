import { service } from '@ember/service';
import DuruService from '../../lib/bases/duru-service.ts';
import Span from '../../lib/util/span.ts';
import type { Identity } from '../session/data.ts';
import type SessionService from '../session/index.ts';
import { deletePrivateKey, loadPrivateKey, savePrivateKey } from './key-store.ts';

// The length of the keys in bits. Boxes and the backend accept no other length.
const MODULUS_LENGTH = 1024;
const ALGORITHM = { name: 'RSASSA-PKCS1-v1_5', hash: 'SHA-256' };

interface KeyPair {
  created: string;
  publicJwk: JsonWebKey;
  publicKey: CryptoKey;
  privateKey: CryptoKey;
  /** True when the stored identity was issued for this key pair. */
  hasIdentity: boolean;
}

/** Tells whether a key pair is younger than a month. The client replaces older ones. */
function isFresh({ created }: KeyPair) {
  const oldest = new Date();
  oldest.setMonth(oldest.getMonth() - 1);
  return new Date(created) > oldest;
}

async function areOnePair(publicKey: CryptoKey, privateKey: CryptoKey) {
  const text = new TextEncoder().encode('one pair');
  const signature = await crypto.subtle.sign(ALGORITHM.name, privateKey, text);
  return crypto.subtle.verify(ALGORITHM.name, publicKey, signature, text);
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

  /** The key pair with which the client signs. */
  keyPair: KeyPair | null = null;

  #loading?: Promise<void>;
  /** A new key pair for which the backend hasn't issued an identity yet. Two checks at a time must use the same one. */
  #next: Promise<KeyPair | null> | null = null;
  /**
   * Ends with each sign-out. If that happens while a key pair is created or stored, the key pair isn't kept, because it
   * was meant for the user who has left.
   */
  #signIn = new Span();

  /**
   * Resolves with the key pair for which the client needs an identity. This is a new one if there is none yet, or if the
   * present one is too old. The client doesn't sign with the new one before `adopt`. Resolves with null if no key pair
   * can be created.
   */
  async freshKeyPair(): Promise<KeyPair | null> {
    await this.load();
    if (this.keyPair && isFresh(this.keyPair)) {
      this.logger.info('using existing key pair');
      return this.keyPair;
    }
    const next = (this.#next ??= this.generate());
    const keyPair = await next;
    if (!keyPair && this.#next === next) this.#next = null;
    return keyPair;
  }

  /** Stores a key pair together with its identity. From now on, the client uses these two. */
  async adopt(keyPair: KeyPair, identity: Identity) {
    const isCurrent = this.#signIn.watch();
    if (keyPair !== this.keyPair) {
      await savePrivateKey(keyPair.privateKey).catch((error: unknown) => {
        this.logger.warn('the private key could not be stored', { error });
      });
      if (!isCurrent()) return this.deletePrivateKey();
    }
    this.keyPair = { ...keyPair, hasIdentity: true };
    this.#next = null;
    this.session.write('keyPair', { created: keyPair.created, public: keyPair.publicJwk, hasIdentity: true });
    this.session.write('identity', identity);
  }

  exportPublicPem = async ({ publicKey }: KeyPair) => toPem(await crypto.subtle.exportKey('spki', publicKey));

  async sign(bytes: BufferSource) {
    await this.load();
    if (!this.keyPair) {
      this.logger.error('could not retrieve key pair');
      throw new Error('no key pair');
    }
    return crypto.subtle.sign(ALGORITHM.name, this.keyPair.privateKey, bytes);
  }

  async clear() {
    this.#signIn.end();
    this.keyPair = null;
    this.#next = null;
    this.#loading = Promise.resolve();
    this.session.write('keyPair', undefined);
    await this.deletePrivateKey();
  }

  private async deletePrivateKey() {
    await deletePrivateKey().catch((error: unknown) => {
      this.logger.warn('the stored private key could not be deleted', { error });
    });
  }

  private async generate(): Promise<KeyPair | null> {
    this.logger.info('generating new key pair');
    try {
      const keys = await crypto.subtle.generateKey(
        { ...ALGORITHM, modulusLength: MODULUS_LENGTH, publicExponent: new Uint8Array([1, 0, 1]) },
        false,
        ['sign', 'verify'],
      );
      const publicJwk = await crypto.subtle.exportKey('jwk', keys.publicKey);
      this.logger.info('generated new key pair');
      return { created: new Date().toISOString(), publicJwk, ...keys, hasIdentity: false };
    } catch (error) {
      this.logger.error('error when generating key pair', { error });
      return null;
    }
  }

  /** Reads the stored key pair. Never rejects. */
  load() {
    return (this.#loading ??= this.restore().catch((error: unknown) => {
      this.logger.warn('the stored key pair could not be read', { error });
    }));
  }

  private async restore() {
    const stored = this.session.read('keyPair');
    if (!stored) return;
    const { created, hasIdentity = false, public: publicJwk, private: exposed } = stored;
    if (exposed) {
      await savePrivateKey(await crypto.subtle.importKey('jwk', exposed, ALGORITHM, false, ['sign']));
      this.session.write('keyPair', { created, public: publicJwk });
    }
    const privateKey = await loadPrivateKey();
    if (!privateKey) return;
    const publicKey = await crypto.subtle.importKey('jwk', publicJwk, ALGORITHM, true, ['verify']);
    // The page may have closed when only one of the two keys was stored.
    if (await areOnePair(publicKey, privateKey)) {
      this.keyPair = { created, publicJwk, publicKey, privateKey, hasIdentity };
    }
  }
}
