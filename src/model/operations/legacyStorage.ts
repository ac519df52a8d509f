import { mox } from '../../contracts/mox';
import type { Model } from '../model';
import { DEVICE_KEY } from '../webservice/auth/startSecrets';

const MIGRATED = 'localStorageMigrated';

/** The entries that the older app kept as JSON texts. */
const jsonTexts = ['langUser', 'langCustomer', 'signerName'];
const plainTexts = [
  DEVICE_KEY,
  'theme',
  'vehicleCheckContacts',
  'privacyPolicyShown',
  'vehicleRegNos',
  'trailerRegNos',
  'vehicleMileage',
];

function decode(text: string): string {
  try {
    const value: unknown = JSON.parse(text);
    return typeof value === 'string' ? value : '';
  } catch {
    return '';
  }
}

export const legacyStorage = {
  /** Takes over what the older app kept in the web view. When something fails, the next start tries again. */
  async _migrateLegacyStorage(): Promise<void> {
    const isConcerned = this.app.type === 'ENTERPRISE' || this.app.type === 'VEHICLECHECK';
    if (!isConcerned) return;
    try {
      if (localStorage.getItem(MIGRATED) === 'true') return;
      const entries: Partial<Record<string, string>> = await this.device.getLegacyLocalStorage();
      const values = [
        ...jsonTexts.map((name) => [name, decode(entries[name] ?? '')]),
        ...plainTexts.map((name) => [name, entries[name] ?? '']),
      ];
      await Promise.all(
        values
          .filter(([, text]) => text)
          .map(([name, text]) =>
            name === DEVICE_KEY && mox.keyStore
              ? mox.keyStore.save(name, text)
              : this.savePersistantData(name, text),
          ),
      );
      localStorage.setItem(MIGRATED, 'true');
      await this.device.clearLegacyLocalStorage();
    } catch {
      // The app works without it.
    }
  },
} satisfies ThisType<Model>;
