/*
 * Weighs with a `ShovelScale` through the real browser plugin, against a fake port with a
 * simulated scale behind it. Bytes written to the port reach `Scale`, and its replies are queued
 * on the stream that is current at that moment. Transmission errors come before weighing and
 * before closing, so the plugin has to change streams both times.
 */
import { expect, test, vi } from 'vitest';
import { Container } from '../../src/core/dependencyInjection';
import { ShovelScale } from '../../src/device/periphery/shovelScale';
import { SerialPort } from '../../src/device/serialPort';
import { MdSettings } from '../../src/masterData/mdSettings';
import { createTestPlatform } from '../testing/plugins';
import { Scale } from '../testing/scale';

test('a scale at the serial port of a browser works, even after a transmission error', async () => {
  const opened: object[] = [];
  let close = () => {};
  let line: ReadableStreamDefaultController<Uint8Array>;
  const port = {
    open: async (options: object) => {
      opened.push(options);
      const scale = new Scale((bytes) => line.enqueue(Uint8Array.from(bytes)));
      scale.partLength = 4;
      offerStream();
      Object.assign(port, {
        writable: new WritableStream<Uint8Array>({ write: (bytes) => scale.take(bytes) }),
      });
    },
    readable: undefined as ReadableStream<Uint8Array> | undefined,
    close: async () => {
      // Like a real port, this one refuses to close while a reader holds the stream, so the plugin
      // must release its lock first.
      if (port.readable?.locked) throw new TypeError('Cannot cancel a locked stream');
      close();
    },
  };
  const offerStream = () => {
    port.readable = new ReadableStream<Uint8Array>({
      start: (controller) => {
        line = controller;
      },
    });
  };
  const disturb = () => {
    const broken = line;
    // The new stream must be there before the old one breaks, because the plugin stops reading if
    // it finds the same stream again.
    offerStream();
    broken.error(new DOMException('Framing error', 'FramingError'));
  };
  const requestPort = vi.fn(async () => port);
  vi.stubGlobal('navigator', { serial: { getPorts: async () => [], requestPort } });
  // Imported only now, because the module reads `navigator.serial` while it loads.
  const { serialPort } = await import('./serialPort');
  const { platform } = createTestPlatform({ SerialPort: serialPort! });
  Container.get(SerialPort).initialize(platform._serialPort);
  Container.get(MdSettings).overrideSettings({ core: { scale: { shovelScale: { parity: 2 } } } });

  const scale = new ShovelScale();
  await scale.open();
  expect(opened).toEqual([{ baudRate: 19_200, dataBits: 8, stopBits: 1, parity: 'even' }]);
  expect(requestPort).toHaveBeenCalledOnce();
  await scale.prepareWeighing();
  disturb();
  const weight = await new Promise((resolve) =>
    scale.startWeighing((_status, _value8, value) => resolve(value)),
  );
  expect(weight).toBe(1250.5);
  scale.stopWeighing();
  disturb();
  // Resolves when the plugin has really closed the port.
  const closed = new Promise<void>((resolve) => {
    close = resolve;
  });
  await scale.close();
  await closed;
});
