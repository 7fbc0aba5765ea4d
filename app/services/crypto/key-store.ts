import { openDB } from 'idb';

const STORE = 'keys';
const PRIVATE_KEY = 'private';

/** Some browsers open no database in private windows, and some never answer. */
const TIMEOUT = 2000;

/** The browser's database keeps the private key as an object that can sign, but can't be read. */
async function database() {
  let timer: number | undefined;
  const silence = new Promise<never>((_, reject) => {
    timer = window.setTimeout(() => reject(new Error('the key store does not answer')), TIMEOUT);
  });
  try {
    const opened = openDB('duru-identity', 1, { upgrade: (db) => void db.createObjectStore(STORE) });
    return await Promise.race([opened, silence]);
  } finally {
    clearTimeout(timer);
  }
}

export async function loadPrivateKey() {
  return (await (await database()).get(STORE, PRIVATE_KEY)) as CryptoKey | undefined;
}

export async function savePrivateKey(key: CryptoKey) {
  await (await database()).put(STORE, key, PRIVATE_KEY);
}

export async function deletePrivateKey() {
  await (await database()).delete(STORE, PRIVATE_KEY);
}
