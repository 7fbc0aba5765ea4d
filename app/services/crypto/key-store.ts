import type { DBSchema } from 'idb';
import { lazyDatabase } from '../../lib/device-storage/database.ts';

interface Schema extends DBSchema {
  keys: { key: string; value: CryptoKey };
}

const PRIVATE_KEY = 'private';

/** The browser's database keeps the private key as an object that can sign, but can't be read. */
const openDatabase = lazyDatabase<Schema>('duru-identity', (database) => void database.createObjectStore('keys'));

export async function loadPrivateKey() {
  return (await openDatabase()).get('keys', PRIVATE_KEY);
}

export async function savePrivateKey(key: CryptoKey) {
  await (await openDatabase()).put('keys', key, PRIVATE_KEY);
}

export async function deletePrivateKey() {
  await (await openDatabase()).delete('keys', PRIVATE_KEY);
}
