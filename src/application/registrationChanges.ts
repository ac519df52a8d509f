import { Container } from '../core/dependencyInjection';
import { ignoreError } from '../core/ignoreError';
import { Router } from '../core/router';
import { LocationManager } from '../device/locationManager';
import { Mdm } from '../device/mdm';
import { MdSettings } from '../masterData/mdSettings';
import { LanguageModule } from '../model/appearance/languageModule';
import type { Driver } from '../model/data/driver';
import type { Registration as RegistrationRecord } from '../model/data/registrationRecord';
import { Model } from '../model/model';
import { Registration } from '../model/registration/registration';
import type { ChangeMap, ChangeStatus } from '../model/registration/registrationItems';
import { writeBackupFile } from './backupWriter';

/** Reports the device number and branch to the agent, which shows them. */
export function reportDeviceToAgent(): void {
  const registration = Container.get(Registration);
  const mdm = Container.get(Mdm);
  mdm.storeDeviceNo(registration.getDeviceId());
  mdm.storeBranch(registration.getBranch());
}

const isNew = (change?: ChangeStatus): boolean => change === 'registered' || change === 'changed';

/**
 * Restarts the app if its user has changed and the settings demand a restart.
 *
 * @param backup resolves when the backup file is written
 */
async function restartForUser(change: ChangeStatus | undefined, backup: Promise<void>): Promise<void> {
  const { restartAfterLogout, restartAfterChanged } = Container.get(MdSettings).getGroup('registerUser');
  const isDue = { registered: false, unregistered: restartAfterLogout, changed: restartAfterChanged };
  if (!change || !isDue[change]) return;
  const model = Container.get(Model);
  if (change === 'changed') await model.savePersistantData('skipLogout', 'true');
  else if (await model.loadPersistantData('skipRestart')) {
    await model.deletePersistantData('skipRestart');
    return;
  }
  await model.savePersistantData('skipResume', 'true');
  await model.getRepository().disableResumeProcessing();
  await backup;
  await model.openCheck.waitUntilLeft();
  Container.get(LocationManager).reloadWebApp();
}

/** Opens the licence check for a new driver, and loads their tachograph archive, if the settings demand it. */
function followDriver({ driverNo, comObj }: ChangeMap): void {
  const settings = Container.get(MdSettings);
  const { startAfterDriverLogin, startAfterDriverChanged } = settings.getGroup('driverLicenseCheck');
  if (
    (driverNo === 'registered' && startAfterDriverLogin) ||
    (driverNo === 'changed' && startAfterDriverChanged)
  )
    Container.get(Router).routeTo('driverLicenseCheck', { callReason: 'driverLogin' });
  const model = Container.get(Model);
  if (driverNo === 'unregistered') {
    model.stopDrvLicenseCheckAppTimer();
    model.stopDrvLicenseCheckHaltDetectTimer();
    Container.get(Registration)._signalTachoArchiveLogChange();
  }
  if ((isNew(driverNo) || isNew(comObj)) && settings.getSettings('tachoArchiveLog.enabled'))
    model.getTachoArchiveLog(false).catch(ignoreError);
}

/**
 * Switches to the language that the back-end has stored for a new driver. After that, the driver may choose another
 * one.
 */
async function followPreferredLanguage({ driverNo, preferredLanguage }: Driver): Promise<void> {
  if (!Container.get(MdSettings).getSettings('core.registration.driver.switchToPreferredLanguage')) return;
  const model = Container.get(Model);
  const driver = `${driverNo} ${preferredLanguage}`;
  if (driver === (await model.loadPersistantData('languageOfDriver'))) return;
  Container.get(LanguageModule).setUserLang(preferredLanguage);
  await model.savePersistantData('languageOfDriver', driver);
}

function onRegistrationChanged(changedItems: ChangeMap, newRegistration: RegistrationRecord): void {
  const backup = writeBackupFile().catch(ignoreError);
  if (Object.keys(changedItems).length > 0)
    Container.get(Router).routeTo('onRegistrationChanged', { changedItems, newRegistration });
  reportDeviceToAgent();
  followPreferredLanguage(newRegistration.driver).catch(ignoreError);
  restartForUser(changedItems.user, backup).catch(ignoreError);
  followDriver(changedItems);
}

export function followRegistration(): void {
  const registration = Container.get(Registration);
  registration.registrationChangedEvent.add(onRegistrationChanged);
  Container.get(LanguageModule).addUserListener((language) => {
    const { driverNo, preferredLanguage } = registration.getRegistration().driver;
    if (driverNo && preferredLanguage !== language) Container.get(Router).routeTo('selectPreferredLanguage');
  });
}
