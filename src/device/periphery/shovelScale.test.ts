import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Scale } from '../../../platform/testing/scale';
import { Container } from '../../core/dependencyInjection';
import { MdSettings } from '../../masterData/mdSettings';
import { SerialPort } from '../serialPort';
import { considerByteForCrc16, FrameReader, fromBase64, toBase64, writeFrame } from './scaleFrames';
import { ScaleCommand, ShovelScale } from './shovelScale';

let scale: Scale;
let service: ShovelScale;
beforeEach(async () => {
  vi.useFakeTimers({ now: new Date(2026, 4, 5, 8, 15) });
  const listeners: Record<string, (event: { data: string }) => void> = {};
  scale = new Scale((bytes) => listeners.read!({ data: toBase64(bytes) }));
  Container.get(SerialPort).initialize({
    addListener: async (name: string, listener: (event: { data: string }) => void) => {
      listeners[name] = listener;
    },
    open: async () => undefined,
    close: async () => undefined,
    write: async ({ data }: { data: string }) => {
      // The answer comes later, as on a real serial line.
      setTimeout(() => scale.take(fromBase64(data)), 10);
    },
  } as never);
  Container.get(MdSettings).overrideSettings({ core: { scale: { shovelScale: { deviceName: 'S1' } } } });
  service = new ShovelScale();
  await service.open();
});
afterEach(() => vi.useRealTimers());

const pass = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds);

test('frames are written as the scale expects them, and read even if they arrive in parts', () => {
  expect(ShovelScale.generateScaleMessage(ScaleCommand.Zero)).toBe('AgAAAARaRVJPA7M9');
  const digits = Array.from('123456789', (digit) => digit.charCodeAt(0));
  expect(digits.reduce(considerByteForCrc16, 0)).toBe(0x31c3);
  const reader = new FrameReader();
  const bytes = [7, 7, ...writeFrame('A'), ...writeFrame('BC'), 2, 0, 0, 0, 0, ...writeFrame('D')];
  const received = bytes.flatMap((byte) => reader.take(byte) ?? []);
  expect(received).toEqual([
    { payload: 'A' },
    { payload: 'BC' },
    { fault: 'RECEIVE_LEN: length is 0' },
    { payload: 'D' },
  ]);
});

test('the driver sees the weight twice a second, and can set it to zero meanwhile', async () => {
  scale.partLength = 3;
  const shown = vi.fn();
  const preparing = service.prepareWeighing();
  // The commands of two callers do not mix.
  const zero = service.setZero();
  await pass(1000);
  await Promise.all([preparing, zero]);
  expect([...scale.commands].sort()).toEqual([
    'DEL_TOTAL',
    'SET_DATETIME;20260505081500',
    'STDBY_OFF',
    'VERSION',
    'VERSION_PROTOCOL',
    'ZERO',
  ]);
  scale.commands.length = 0;
  const starting = service.startWeighing(shown);
  await pass(20);
  await starting;
  const [status, value8, value0, value5, time, value2, unit] = shown.mock.calls[0]!;
  expect([status, value8, value0, value5, time.format('HH:mm'), value2, unit]).toEqual([
    'W',
    2,
    1250.5,
    7.5,
    '08:15',
    3,
    'kg',
  ]);
  await pass(2000);
  expect(shown.mock.calls.length).toBe(5);
  // The next answer will report that the scale is in standby.
  await pass(485);
  scale.status = 'S';
  const zeroing = service.setZero();
  await pass(1000);
  await zeroing;
  expect(scale.commands.filter((command) => command !== 'RAD2')).toEqual(['ZERO', 'STDBY_OFF']);
  scale.isSilent = true;
  const failing = expect(service.setZero()).rejects.toThrow('Response timeout');
  await pass(4000);
  await failing;
  service.stopWeighing();
  const count = scale.commands.length;
  await pass(2000);
  expect(scale.commands).toHaveLength(count);
});

test('a scale that does not answer is shown as such, and weighing can start again', async () => {
  const shown = vi.fn();
  scale.isSilent = true;
  const starting = service.startWeighing(shown);
  const failure = expect(starting).rejects.toThrow('Response timeout');
  await pass(1500);
  await failure;
  expect(shown).toHaveBeenLastCalledWith('MOXOFL', 0, 0, 0, undefined, 0, '');
  scale.isSilent = false;
  const again = service.startWeighing(shown);
  await pass(3000);
  await again;
  const calls = shown.mock.calls.length;
  await pass(5000);
  // The second start replaces the first one, so the values do not come twice as often.
  expect(shown.mock.calls.length - calls).toBe(10);
  service.stopWeighing();
});

test('a damaged answer fails only its own command', async () => {
  scale.isDamaged = true;
  const first = service.sendScaleCommand(ScaleCommand.Version);
  const second = service.sendScaleCommand(ScaleCommand.Zero);
  const failure = expect(first).rejects.toThrow('CRC16 error');
  await pass(100);
  await failure;
  expect(await second).toBe('OK');
  scale.send('late');
  await service.close();
  await expect(service.sendScaleCommand(ScaleCommand.Zero)).rejects.toThrow('Interface is not opened');
});
