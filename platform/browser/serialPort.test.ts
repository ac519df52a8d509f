import { expect, test, vi } from 'vitest';
import { Container } from '../../src/core/dependencyInjection';
import { ShovelScale } from '../../src/device/periphery/shovelScale';
import { SerialPort } from '../../src/device/serialPort';
import { MdSettings } from '../../src/masterData/mdSettings';
import { createTestPlatform } from '../testing/plugins';
import { Scale } from '../testing/scale';

test('a scale at the serial port of a browser is weighed with', async () => {
  const opened: object[] = [];
  let close = () => {};
  const port = {
    open: async (options: object) => {
      opened.push(options);
      let scale: Scale;
      Object.assign(port, {
        readable: new ReadableStream<Uint8Array>({
          start: (controller) => {
            scale = new Scale((bytes) => controller.enqueue(Uint8Array.from(bytes)));
            scale.partLength = 4;
          },
        }),
        writable: new WritableStream<Uint8Array>({ write: (bytes) => scale.take(bytes) }),
      });
    },
    close: async () => close(),
  };
  const requestPort = vi.fn(async () => port);
  vi.stubGlobal('navigator', { serial: { getPorts: async () => [], requestPort } });
  const { serialPort } = await import('./serialPort');
  const { platform } = createTestPlatform({ SerialPort: serialPort! });
  Container.get(SerialPort).initialize(platform._serialPort);
  Container.get(MdSettings).overrideSettings({ core: { scale: { shovelScale: { parity: 2 } } } });

  const scale = new ShovelScale();
  await scale.open();
  expect(opened).toEqual([{ baudRate: 19_200, dataBits: 8, stopBits: 1, parity: 'even' }]);
  expect(requestPort).toHaveBeenCalledOnce();
  await scale.prepareWeighing();
  const weight = await new Promise((resolve) =>
    scale.startWeighing((_status, _value8, value) => resolve(value)),
  );
  expect(weight).toBe(1250.5);
  scale.stopWeighing();
  const closed = new Promise<void>((resolve) => {
    close = resolve;
  });
  await scale.close();
  await closed;
});
