import { Container } from '../core/dependencyInjection';
import { FirstPage } from '../core/firstPage';
import { ignoreError } from '../core/ignoreError';
import { View } from '../core/view';
import { isDamage, isStorageFailure } from '../device/sqlite/errors';
import { Model } from '../model/model';
import { Repository } from '../model/repository/repository';

/** Key in `localStorage`. Set if the last check has found damage in the database. */
const DAMAGE_FOUND = 'databaseDamageFound';

/**
 * Key in `sessionStorage`. Set if a damaged database could not be replaced by a new one. Deleted when the app is
 * closed.
 */
export const DATABASE_NOT_REPLACED = 'databaseStays';

/**
 * Checks the whole database for damage. This takes long if it contains many photos, so the driver does not wait for it.
 * If there is damage, the next start stops with a message and replaces the database, before the driver enters anything.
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
    // If a damaged database could not be replaced, it is not checked again. The driver continues with the data that can
    // be read.
    if (sessionStorage.getItem(DATABASE_NOT_REPLACED)) return;
    const firstPage = View.topMostViewId;
    // Loads the tours first, because nothing else can be read during the check.
    await Container.get(Model).toursToCome?.();
    repository.verifyIntegrity().catch((error) => {
      ignoreError(error);
      if (!isDamage(error) && !isStorageFailure(error)) return;
      localStorage.setItem(DAMAGE_FOUND, 'true');
      if (View.topMostViewId === firstPage) window.location.reload();
    });
  });
}

/** Asks the browser to keep the stored data. Otherwise it may delete them when it is short of space. */
export async function askToKeepData(): Promise<void> {
  await navigator.storage?.persist?.().catch(ignoreError);
}
