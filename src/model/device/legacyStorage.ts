/*
 * Moves a fixed list of entries from the web view storage of an older app into the present stores,
 * and does so once. The entries are read together, turned into plain texts and saved, and only
 * then does a marker in localStorage record the success. A failure before the marker leaves it
 * unset, so the whole copy is repeated later.
 */
import { mox } from '../../contracts/mox';
import { AppInfo } from '../../core/appInfo';
import { Container, Inject, Service } from '../../core/dependencyInjection';
import { Device } from '../../device/device';
import { StoredTexts } from '../storedTexts';
import { DEVICE_KEY } from '../webservice/auth/startSecrets';

const MIGRATED = 'localStorageMigrated';

/** Entries that the older app stored as JSON texts. */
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

/**
 * The text '"de"' becomes 'de'. Numbers, objects and invalid JSON, including the '' that stands
 * for an absent entry, become ''.
 */
function decode(text: string): string {
  try {
    const value: unknown = JSON.parse(text);
    return typeof value === 'string' ? value : '';
  } catch {
    return '';
  }
}

@Service()
export class LegacyStorage {
  @Inject(() => AppInfo) private readonly app!: AppInfo;
  @Inject(() => Device) private readonly device!: Device;
  @Inject(() => StoredTexts) private readonly texts!: StoredTexts;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  /** Copies the data that the older app has stored in the web view. If that fails, the next start tries again. */
  async migrateLegacyStorage(): Promise<void> {
    const isConcerned = this.app.type === 'ENTERPRISE' || this.app.type === 'VEHICLECHECK';
    if (!isConcerned) return;
    try {
      if (localStorage.getItem(MIGRATED) === 'true') return;
      const entries: Partial<Record<string, string>> = await this.device.getLegacyLocalStorage();
      const values = [
        ...jsonTexts.map((name) => [name, decode(entries[name] ?? '')]),
        ...plainTexts.map((name) => [name, entries[name] ?? '']),
      ];
      // Empty texts are left out, so an entry that is absent in the old storage does not overwrite
      // a stored one.
      await Promise.all(
        values
          .filter(([, text]) => text)
          .map(([name, text]) =>
            name === DEVICE_KEY && mox.keyStore ? mox.keyStore.save(name, text) : this.texts.save(name, text),
          ),
      );
      // The marker is set before the old data are cleared, so a failure while clearing does not
      // cause a second copy over newer values.
      localStorage.setItem(MIGRATED, 'true');
      await this.device.clearLegacyLocalStorage();
    } catch {
      // The app works without these data.
    }
  }
}
