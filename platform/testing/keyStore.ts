import type { KeyStore } from '../../src/contracts/mox';

/** Creates a key store that lasts as long as the test. */
export function createMemoryKeyStore(): KeyStore {
  const texts = new Map<string, string>();
  return {
    load: async (name) => texts.get(name),
    async save(name, text) {
      texts.set(name, text);
    },
    async remove(name) {
      texts.delete(name);
    },
  };
}
