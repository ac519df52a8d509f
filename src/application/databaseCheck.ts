import { Container } from '../core/dependencyInjection';
import { FirstPage } from '../core/firstPage';
import { ignoreError } from '../core/ignoreError';
import { View } from '../core/view';
import { isDamage, isStorageFailure } from '../device/sqlite/errors';
import { Model } from '../model/model';
import { Repository } from '../model/repository/repository';

/** Stands in the storage of the web view when a run has found damage. */
const DAMAGE_FOUND = 'databaseDamageFound';

/** The same, until the app is closed, when no new database could take the place of one that is damaged. */
export const DATABASE_STAYS = 'databaseStays';

/**
 * Looks for damage in the whole database. With many photos in it that takes long, so the driver does not wait for it.
 * What it finds ends the next start, which offers a new database before anything is entered.
 */
export async function checkDatabase(): Promise<void> {
  const repository = Container.get(Repository);
  if (localStorage.getItem(DAMAGE_FOUND)) {
    localStorage.removeItem(DAMAGE_FOUND);
    await repository.verifyIntegrity();
    return;
  }
  Container.get(FirstPage).afterwards(async () => {
    repository.recovery.forgetRescued().catch(ignoreError);
    // The driver goes on with what can be read.
    if (sessionStorage.getItem(DATABASE_STAYS)) return;
    const firstPage = View.topMostViewId;
    // Nothing else is read meanwhile.
    await Container.get(Model).toursToCome?.();
    repository.verifyIntegrity().catch((error) => {
      ignoreError(error);
      if (!isDamage(error) && !isStorageFailure(error)) return;
      localStorage.setItem(DAMAGE_FOUND, 'true');
      if (View.topMostViewId === firstPage) window.location.reload();
    });
  });
}

/** A browser that is short of space deletes what pages have stored, unless it was asked not to. */
export async function askToKeepData(): Promise<void> {
  await navigator.storage?.persist?.().catch(ignoreError);
}
