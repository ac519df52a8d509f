import { expect, test, vi } from 'vitest';
import { createTestPlatform } from '../../platform/testing/plugins';
import { Mdm } from './mdm';

async function start() {
  const { platform, plugins } = createTestPlatform({
    Mdm: {
      getLibVersion: { version: '2.4' },
      getState: { installed: true },
      getDeviceInfo() {
        throw { message: 'busy' };
      },
    },
  });
  const mdm = new Mdm();
  await mdm.initialize(platform._mdm);
  plugins.Mdm.calls.length = 0;
  return { mdm, ...plugins.Mdm };
}

test('without an agent the state is unknown, and operations reject', async () => {
  const mdm = new Mdm();
  await mdm.initialize();
  mdm.storeBranch('12');
  expect([mdm.isInstalled(), mdm.getState().connectionState]).toEqual([false, -1]);
  await expect(mdm.reboot()).rejects.toThrow('Plugin not available');
  await expect(mdm.fixConnection()).rejects.toThrow('Plugin not available');
});

test('a value that cannot be read keeps its default, and the others are read', async () => {
  const { mdm } = await start();
  expect([mdm.isInstalled(), mdm.getLibVersion(), mdm.getDeviceInfo().typeId]).toEqual([true, '2.4', -1]);
});

test('the agent gets device number and branch once, and again when it reports that it is installed', async () => {
  const { mdm, calls, emit } = await start();
  mdm.storeDeviceNo('');
  mdm.storeDeviceNo('4711');
  mdm.storeDeviceNo('4711');
  mdm.storeBranch('');
  await expect.poll(() => calls).toHaveLength(2);
  const both = [
    { operation: 'setDeviceNo', args: { deviceNo: '4711' } },
    { operation: 'setBranch', args: { branch: '' } },
  ];
  expect(calls.splice(0)).toEqual(both);

  emit('state', { installed: false });
  expect(mdm.isInstalled()).toBe(false);
  emit('state', { installed: true });
  await expect.poll(() => calls).toEqual(both);

  mdm.storeDeviceNo('');
  calls.length = 0;
  emit('state', { installed: true });
  await expect.poll(() => calls).toEqual([both[1]]);
});

test('operations and events have the parameters that their callers expect', async () => {
  const { mdm, calls, emit } = await start();
  await mdm.setWifiTethering(true, 'Cab', 'secret');
  await mdm.startQorEUpdate('4711', 'https://host/');
  expect(calls.map(({ args }) => args)).toEqual([
    { enabled: true, ssid: 'Cab', psk: 'secret' },
    { deviceNo: '4711', downloadUrl: 'https://host/' },
  ]);
  const onLowBattery = vi.fn();
  mdm.onLowBattery(onLowBattery);
  emit('lowBattery', { status: 2 });
  expect(onLowBattery).toHaveBeenCalledWith(2);
});
