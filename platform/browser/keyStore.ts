import type { KeyStore } from '../../src/contracts/mox';

interface EncryptedText {
  iv: Uint8Array<ArrayBuffer>;
  content: ArrayBuffer;
}

const open = (): Promise<IDBDatabase> =>
  new Promise((resolve, reject) => {
    const opening = indexedDB.open('keyStore', 1);
    opening.onupgradeneeded = () => opening.result.createObjectStore('entries');
    opening.onerror = () => reject(opening.error);
    opening.onsuccess = () => resolve(opening.result);
  });

/** The database for the first access. It is opened early, because the start of the app waits for it. */
let openedEarly: Promise<IDBDatabase> | undefined = open();
openedEarly.catch(() => undefined);

/** Runs an action in its own transaction. When the promise resolves, the changes are on the disk. */
async function access<T>(
  mode: IDBTransactionMode,
  action: (entries: IDBObjectStore) => IDBRequest<T>,
): Promise<T> {
  const opening = openedEarly ?? open();
  openedEarly = undefined;
  const database = await opening;
  return new Promise((resolve, reject) => {
    const transaction = database.transaction('entries', mode, { durability: 'strict' });
    const request = action(transaction.objectStore('entries'));
    transaction.oncomplete = () => resolve(request.result);
    transaction.onabort = () => reject(transaction.error);
    database.close();
  });
}

/** Returns the key for the encryption. This page can use it, but nobody can read it. */
async function getKey(): Promise<CryptoKey> {
  const known = await access<CryptoKey | undefined>('readonly', (entries) => entries.get('key'));
  if (known) return known;
  const created = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, [
    'encrypt',
    'decrypt',
  ]);
  // Another call may have stored a key meanwhile. This call then uses the stored key instead of its own.
  const earlier = await access<CryptoKey | undefined>('readwrite', (entries) => {
    const found = entries.get('key');
    found.onsuccess = () => {
      if (!found.result) entries.put(created, 'key');
    };
    return found;
  });
  return earlier ?? created;
}

/** Keeps texts encrypted in the browser's own database. */
export const keyStore: KeyStore = {
  async load(name) {
    const text = await access<EncryptedText | undefined>('readonly', (entries) =>
      entries.get(['text', name]),
    );
    if (!text) return undefined;
    const bytes = await crypto.subtle.decrypt({ name: 'AES-GCM', iv: text.iv }, await getKey(), text.content);
    return new TextDecoder().decode(bytes);
  },

  async save(name, text) {
    const iv = crypto.getRandomValues(new Uint8Array(12));
    const bytes = new TextEncoder().encode(text);
    const content = await crypto.subtle.encrypt({ name: 'AES-GCM', iv }, await getKey(), bytes);
    await access('readwrite', (entries) => entries.put({ iv, content }, ['text', name]));
  },

  async remove(name) {
    await access('readwrite', (entries) => entries.delete(['text', name]));
  },
};
