// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { Container } from '../core/dependencyInjection';
import { Router } from '../core/router';
import { LocationManager } from '../device/locationManager';
import { MdSettings } from '../masterData/mdSettings';
import { LanguageModule } from '../model/appearance/languageModule';
import { Model } from '../model/model';
import { Registration } from '../model/registration/registration';
import type { ChangeMap } from '../model/registration/registrationItems';
import { BackupManager } from './backup';
import { provideServices } from './providedServices';
import { followRegistration } from './registrationChanges';

provideServices();
const stored = new Map<string, string>();
const done: unknown[] = [];
const slowly = async (what: string) => {
  await new Promise((resolve) => setTimeout(resolve));
  done.push(what);
};
Object.assign(Container.get(Model), {
  getBluetoothDeviceData: async () => ({}),
  loadPersistantData: async (name: string) => stored.get(name),
  deletePersistantData: async (name: string) => stored.delete(name),
  savePersistantData: (name: string, text: string) => {
    stored.set(name, text);
    return slowly(name);
  },
  getRepository: () => ({ disableResumeProcessing: () => slowly('processings') }),
  getTachoArchiveLog: async () => done.push('archive'),
});
Object.assign(Container.get(BackupManager), { writeFile: () => slowly('backup') });
Object.assign(Container.get(LocationManager), { reloadWebApp: () => done.push('reload') });
Object.assign(Container.get(Router), { routeTo: (name: string) => done.push(name) });
followRegistration();

async function change(items: ChangeMap): Promise<unknown[]> {
  Container.get(Registration)._signalRegistrationChange(items);
  await vi.waitFor(() => expect(done).toContain('backup'));
  await new Promise((resolve) => setTimeout(resolve, 20));
  return done.splice(0).filter((what) => what !== 'onRegistrationChanged');
}

test('the app restarts for the next user, but not before everything is stored', async () => {
  expect(await change({ user: 'unregistered' })).toEqual(['backup']);
  Container.get(MdSettings).setTemporarySettings({
    registerUser: { restartAfterLogout: true, restartAfterChanged: true },
  });
  const storedFirst = ['backup', 'skipResume', 'processings'].sort();
  const loggedOut = await change({ user: 'unregistered' });
  expect([loggedOut.slice(0, -1).sort(), loggedOut.at(-1)]).toEqual([storedFirst, 'reload']);
  const changed = await change({ user: 'changed' });
  expect([changed.slice(0, -1).sort(), changed.at(-1)]).toEqual([
    [...storedFirst, 'skipLogout'].sort(),
    'reload',
  ]);

  stored.set('skipRestart', 'true');
  expect(await change({ user: 'unregistered' })).toEqual(['backup']);
  expect(await change({ user: 'unregistered' })).toContain('reload');
});

test('a new driver has to show the licence and gets the tachograph archive, if the settings say so', async () => {
  expect(await change({ driverNo: 'changed' })).toEqual(['backup']);
  Container.get(MdSettings).setTemporarySettings({
    driverLicenseCheck: { startAfterDriverLogin: true },
    tachoArchiveLog: { enabled: true },
  });
  expect(await change({ driverNo: 'registered' })).toEqual(['driverLicenseCheck', 'archive', 'backup']);
  expect(await change({ driverNo: 'changed' })).toEqual(['archive', 'backup']);
  expect(await change({ driverNo: 'unregistered' })).toEqual(['backup']);
});

test('a new driver begins with their preferred language, and keeps one that they choose later', async () => {
  const setUserLang = vi.spyOn(Container.get(LanguageModule), 'setUserLang').mockReturnValue();
  const { driver } = Container.get(Registration).getRegistration();
  const register = async (driverNo: string, preferredLanguage: string) => {
    Object.assign(driver, { driverNo, preferredLanguage });
    await change({ vehicleNo: 'changed' });
  };
  await register('7', 'pl');
  expect(setUserLang).not.toHaveBeenCalled();
  Container.get(MdSettings).setTemporarySettings({
    core: { registration: { driver: { switchToPreferredLanguage: true } } },
  });
  await register('7', 'pl');
  await register('7', 'pl');
  await register('8', 'de');
  await register('7', 'pl');
  expect(setUserLang.mock.calls).toEqual([['pl'], ['de'], ['pl']]);
});
