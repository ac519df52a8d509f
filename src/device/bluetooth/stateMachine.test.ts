import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { BluetoothAdapter, type Fault } from '../../../platform/testing/bluetoothAdapter';
import { createTestPlatform } from '../../../platform/testing/plugins';
import { Container } from '../../core/dependencyInjection';
import { createRandom } from '../../core/testing/random';
import { Bluetooth } from '../bluetooth';
import { Reporting, ReportingLevel } from '../reporting';

const STEP = 500;
const MINUTE = 60_000;
/** How many random adapters are tried. The test has also passed with 3,000. */
const ADAPTERS = 200;

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(Container.get(Reporting), 'report').mockReturnValue();
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

async function pass(duration: number, onStep = () => {}): Promise<void> {
  for (let time = 0; time < duration; time += STEP) {
    onStep();
    vi.advanceTimersByTime(STEP);
    for (let hop = 0; hop < 12; hop++) await undefined;
  }
}

function start(adapter: BluetoothAdapter): Bluetooth {
  const { platform } = createTestPlatform({ Bluetooth: adapter.plugin });
  const bluetooth = new Bluetooth();
  bluetooth.initialize(platform._bluetooth);
  return bluetooth;
}

function startAll(bluetooth: Bluetooth, pin = '0000'): void {
  bluetooth.startDravikAccess('mox dravik', '', pin, 9, 5);
  bluetooth.startPelluxCarboxAccess('Carbox', '', pin);
  bluetooth.startHeadsetAccess('Headset', '', '0000');
}

const connectedOf = (bluetooth: Bluetooth) => [
  bluetooth.isDravikConnected(),
  bluetooth.isPelluxCarboxConnected(),
  bluetooth.isHeadsetConnected(),
];

test('every device connects within three minutes after the adapter works again, whatever has failed before', async () => {
  const left: unknown[] = [];
  for (let seed = 0; seed < ADAPTERS; seed++) {
    const random = createRandom(seed);
    const adapter = new BluetoothAdapter();
    adapter.isOn = random() < 0.8;
    adapter.box.isBonded = random() < 0.5;
    if (random() < 0.5) adapter.devices.reverse();
    const faultRate = random() ** 2;
    const faults: Fault[] = ['refused', 'silent', 500, 7000, 40_000];
    adapter.getFault = () =>
      random() < faultRate ? faults[Math.floor(random() * faults.length)] : undefined;
    const bluetooth = start(adapter);
    startAll(bluetooth, random() < 0.3 ? '' : '0000');
    adapter.switch(adapter.isOn);
    await pass(5 * MINUTE, () => {
      if (random() > 0.01) return;
      const device = adapter.devices[Math.floor(random() * 4)]!;
      if (random() < 0.3) adapter.switch(!adapter.isOn);
      else adapter.move(device, !device.isInReach);
    });
    adapter.getFault = () => undefined;
    for (const device of adapter.devices) adapter.move(device, true);
    if (!adapter.isOn) adapter.switch(true);
    await pass(3 * MINUTE);
    const connected = connectedOf(bluetooth);
    const isTrue = [adapter.box, adapter.carbox, adapter.headset].map((device) => device.isConnected);
    if (connected.includes(0) || connected.some((state) => state < 0) || isTrue.includes(false))
      left.push([seed, connected, isTrue, faultRate]);
    bluetooth.destroy();
    vi.clearAllTimers();
  }
  expect(left).toEqual([]);
});

test('without an adapter there is no timer, and pairing rejects at once', async () => {
  const bluetooth = new Bluetooth();
  bluetooth.initialize();
  startAll(bluetooth);
  expect(vi.getTimerCount()).toBe(0);
  await expect(bluetooth.pairWithGenericDevice('F0:01', '')).rejects.toThrow('Plugin not available');
});

test('a lost box connects again without a search, and is paired again if its bond is damaged', async () => {
  const adapter = new BluetoothAdapter();
  const operations: string[] = [];
  adapter.getFault = (operation) => void operations.push(operation);
  const bluetooth = start(adapter);
  const onState = vi.fn();
  bluetooth.addDravikStateListener(onState);
  adapter.switch(true);
  expect(bluetooth.startDravikAccess('MOX', '', '0000', 9, 5)).toBe(true);
  expect(bluetooth.startDravikAccess('Other', '', '', 0, 0)).toBe(false);
  await pass(MINUTE);
  const { name, address } = adapter.box;
  expect(onState).toHaveBeenLastCalledWith(1, 2, name, address, 7, '2.1', 3);
  expect(operations).toContain('startPairingWithDevice');

  operations.length = 0;
  adapter.move(adapter.box, false);
  adapter.move(adapter.box, true);
  await pass(7000);
  expect(operations.slice(0, 2)).toEqual(['getBondedDevices', 'connectToDravik']);
  expect(bluetooth.isDravikConnected()).toBe(2);

  adapter.getFault = (operation) => {
    operations.push(operation);
    return operation === 'connectToDravik' && !operations.includes('removeBond') ? 'refused' : undefined;
  };
  operations.length = 0;
  adapter.move(adapter.box, false);
  adapter.move(adapter.box, true);
  await pass(3 * MINUTE);
  const connects = operations.filter((operation) => /Dravik|Bond$|startPair/.test(operation));
  expect(connects).toEqual([
    ...['connectToDravik', 'connectToDravik', 'connectToDravik', 'removeBond'],
    ...['startPairingWithDevice', 'connectToDravik'],
  ]);
});

test('data of the box are current until it has missed two records', async () => {
  const adapter = new BluetoothAdapter();
  const bluetooth = start(adapter);
  const onData = vi.fn();
  bluetooth.addEisChannelDataListener(onData);
  startAll(bluetooth);
  adapter.switch(true);
  await pass(MINUTE);
  adapter.emit('dravikEisData', { tachotime: 1, workingstate: 3, vehicledistance: 123.4567 });
  expect(onData).toHaveBeenLastCalledWith(1, 3, -1, -1, '', -1, -1, '', -1, 123_456, -1, -1);
  adapter.emit('dravikEisData', { workingstate: 3 });
  const { length } = onData.mock.calls;
  adapter.silence();
  await pass(9000);
  expect(bluetooth.isDravikConnected()).toBe(2);
  await pass(7000);
  expect([bluetooth.isDravikConnected(), onData.mock.calls.length]).toEqual([1, length]);
});

test('data pass between app and carbox in both directions, even if a block is late', async () => {
  const adapter = new BluetoothAdapter();
  const bluetooth = start(adapter);
  const blocks: number[][] = [];
  bluetooth.addPelluxCarboxDataListener((bytes) => blocks.push([...bytes]));
  const bytes = new Uint8Array([1, 255]);
  bluetooth.sendToPelluxCarbox(bytes);
  startAll(bluetooth);
  adapter.switch(true);
  await pass(MINUTE);
  bluetooth.sendToPelluxCarbox(bytes);
  await pass(STEP);
  expect(adapter.received).toEqual(['Af8=']);

  const { report } = Container.get(Reporting);
  vi.mocked(report).mockClear();
  for (const timestamp of [5, 4, 4]) adapter.emit('pelluxCarboxReceived', { data: 'Af8=', timestamp });
  expect(blocks).toEqual([1, 2, 3].map(() => [1, 255]));
  const levels = vi.mocked(report).mock.calls.map(([level]) => level);
  expect(levels).toEqual([ReportingLevel.CRITICAL]);
});

test('the adapter is switched off and on again after searches without a result', async () => {
  const adapter = new BluetoothAdapter();
  const switched: number[] = [];
  const begin = Date.now();
  adapter.getFault = (operation) => {
    if (operation === 'setAdapterEnabled') switched.push(Date.now() - begin);
    return operation === 'startSearch' ? 'silent' : undefined;
  };
  const bluetooth = start(adapter);
  adapter.switch(true);
  bluetooth.startHeadsetAccess('Headset', '', '0000');
  await pass(2 * MINUTE);
  const [off, on] = switched as [number, number];
  // Three searches time out after 15 seconds each, which the next tick notices.
  expect([off >= 45_000 && off <= 70_000, on - off]).toEqual([true, 5000]);
  adapter.getFault = () => undefined;
  await pass(MINUTE);
  expect(bluetooth.isHeadsetConnected()).toBe(2);
});

test.each<[end: string, prepare: (adapter: BluetoothAdapter) => void, error?: string]>([
  ['with a bond', () => {}],
  ['with a wrong PIN', ({ printer }) => Object.assign(printer, { pin: '1' }), 'Generic pairing failed'],
  [
    'when the adapter goes off',
    (adapter) => setTimeout(() => adapter.switch(false), 1000),
    'Adapter was turned off',
  ],
  [
    'without an answer',
    (adapter) => {
      adapter.getFault = (operation) => (operation === 'startPairingWithDevice' ? 'silent' : undefined);
    },
    'Generic pairing timed out',
  ],
])('a pairing ends %s', async (_, prepare, error) => {
  const adapter = new BluetoothAdapter();
  const bluetooth = start(adapter);
  adapter.switch(true);
  prepare(adapter);
  const { address } = adapter.printer;
  const pairing = bluetooth.pairWithGenericDevice(address, '0000').then(
    () => undefined,
    ({ message }) => message,
  );
  await pass(STEP);
  const another = bluetooth.pairWithGenericDevice('B0:01', '');
  await expect(another).rejects.toThrow('Another generic pairing is already in progress');
  await pass(MINUTE);
  expect(await pairing).toBe(error);
});
