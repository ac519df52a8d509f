import { Container } from '../core/dependencyInjection';
import { ignoreError } from '../core/ignoreError';
import { Router } from '../core/router';
import { Mdm } from '../device/mdm';
import type { Registration as RegistrationRecord } from '../model/data/registration';
import { LanguageModule } from '../model/languageModule';
import { Model } from '../model/model';
import { Registration } from '../model/registration';
import type { ChangeMap } from '../model/registration/items';
import { writeBackupFile } from './backupWriter';
import { MdSettings } from './mdSettings';

/** The management agent shows which device this is. */
export function tellAgentWhoWeAre(): void {
  const registration = Container.get(Registration);
  const mdm = Container.get(Mdm);
  mdm.storeDeviceNo(registration.getDeviceId());
  mdm.storeBranch(registration.getBranch());
}

function onRegistrationChanged(changedItems: ChangeMap, newRegistration: RegistrationRecord): void {
  writeBackupFile().catch(ignoreError);
  if (Object.keys(changedItems).length > 0)
    Container.get(Router).routeTo('onRegistrationChanged', { changedItems, newRegistration });
  tellAgentWhoWeAre();
  const { preferredLanguage } = newRegistration.driver;
  const switches = Container.get(MdSettings).getSettings(
    'core.registration.driver.switchToPreferredLanguage',
  );
  if (preferredLanguage && switches) Container.get(LanguageModule).setUserLang(preferredLanguage);
  if (changedItems.driverNo === 'unregistered') {
    const model = Container.get(Model);
    model.stopDrvLicenseCheckAppTimer();
    model.stopDrvLicenseCheckHaltDetectTimer();
  }
}

export function followRegistration(): void {
  const registration = Container.get(Registration);
  registration.registrationChangedEvent.add(onRegistrationChanged);
  Container.get(LanguageModule).addUserListener((language) => {
    const { driverNo, preferredLanguage } = registration.getRegistration().driver;
    if (driverNo && preferredLanguage !== language) Container.get(Router).routeTo('selectPreferredLanguage');
  });
}
