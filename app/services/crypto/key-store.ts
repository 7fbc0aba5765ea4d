import { openDB } from 'idb';

const STORE = 'keys';
const PRIVATE_KEY = 'private';

/** The private key as an object of the web view: it can sign, but nobody can read it. */
const database = () => openDB('duru-identity', 1, { upgrade: (db) => void db.createObjectStore(STORE) });

export async function loadPrivateKey() {
  return (await (await database()).get(STORE, PRIVATE_KEY)) as CryptoKey | undefined;
}

export async function savePrivateKey(key: CryptoKey) {
  await (await database()).put(STORE, key, PRIVATE_KEY);
}

export async function deletePrivateKey() {
  await (await database()).delete(STORE, PRIVATE_KEY);
}
