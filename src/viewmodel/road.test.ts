// @vitest-environment jsdom
import { webcrypto } from 'node:crypto';
import { components } from 'knockout';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startBackend } from '../../backend/backend';
import { createSqlitePlugin } from '../../platform/testing/sqlite';
import { Image } from '../model/data/image';
import { MortalRun } from '../model/repository/testing/mortalRun';

Object.defineProperty(globalThis, 'crypto', { value: webcrypto });

/** The app starts anew, but the library that keeps the components does not. */
const { register } = components;
vi.spyOn(components, 'register').mockImplementation((name, config) => {
  components.unregister(name);
  register(name, config);
});

const photo = Object.assign(new Image(), { subject: 'Ramp', content: 'data:image/jpeg;base64,QUJD' });

interface Road {
  isDown?: boolean;
  isKilled?: boolean;
}

const roads: [name: string, road: Road][] = [
  ['as planned', {}],
  ['with a back-end that is down until the end', { isDown: true }],
  ['with an app that is killed before it could send', { isDown: true, isKilled: true }],
];

test.each(roads)('what the driver records reaches the back-end once, %s', async (_name, road) => {
  const backend = await startBackend({ appFolder: import.meta.dirname, log: () => undefined, open: true });
  onTestFinished(() => backend.close());
  const { entries, mailbox } = backend.state;
  const database = createSqlitePlugin();

  const startApp = async () => {
    vi.resetModules();
    const run = new MortalRun(database);
    const { startScreens } = await import('./groupage/testing/startScreens');
    const { openPage } = await import('./testing/openPage');
    const screens = await startScreens(run.plugin, backend.url);
    return { run, ...screens, vm: openPage('').vm };
  };
  let app = await startApp();
  await app.model.registration.change({ items: { deviceId: '1', driverNo: '7', vehicleNo: 'V1' } });

  const { messenger } = app.vm;
  expect(messenger.getIcon()).toBe('mox_icons_nonewmail');
  await messenger.requestMessengerUpdate();
  expect(messenger.getIcon()).toBe('mox_icons_mail');
  app.setOnline(!road.isDown);
  await messenger.getData();
  expect(messenger.selectFirstNew()).toBe(true);
  await messenger.markMessageAsRead();
  expect([messenger.getIcon(), messenger.selectFirstNew()]).toEqual(['mox_icons_nonewmail', false]);
  messenger.msgText('Gate 3 is closed');
  await messenger.createNewMessage(messenger.activeData(), [{ images: () => [photo] }]);
  expect(messenger.data().messages.map(({ msgText }) => msgText)).toEqual([
    'Gate 3 is closed',
    'Heute bitte an Tor 3 laden.',
  ]);

  await app.vm.fueling.saveFuelingInfo('78,45', 'DIESEL', 'EUR', '45,30', 'R1', 'full', 'Shell');

  if (road.isKilled) {
    app.run.survives(0, async () => undefined);
    app = await startApp();
    await app.vm.messenger.getData();
    expect(app.vm.messenger.data().messages).toHaveLength(2);
  }
  app.setOnline(true);
  await app.model.triggerDataTransmission();

  const [question, answer, ...others] = mailbox.messages;
  expect(question!.flags).toEqual(['RECEIVED', 'READ']);
  expect(answer!.MessageData).toMatchObject({
    Message: 'Gate 3 is closed',
    MessageThreadId: question!.MessageId,
    AttachmentList: [{ Name: 'Ramp' }],
  });
  expect(others).toEqual([]);
  expect(entries['VehicleStatus/json/SetVehicleStatusList']).toMatchObject([
    {
      Value: 'FUEL',
      AddInfo: {
        Fueling: { FuelDataList: [{ Costs: { Value: 78.45, Currency: 'EUR' }, Quantity: 45.3 }] },
      },
    },
  ]);
});
