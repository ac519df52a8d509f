import type { PluginFactory } from '../bridge';

/** What the app uses of the browser's serial ports, which its type library does not know. */
interface Port {
  readonly readable: ReadableStream<Uint8Array>;
  readonly writable: WritableStream<Uint8Array>;
  open(options: { baudRate: number; dataBits: number; stopBits: number; parity: string }): Promise<void>;
  close(): Promise<void>;
}
interface Serial {
  getPorts(): Promise<Port[]>;
  requestPort(): Promise<Port>;
}

const PARITIES = ['none', 'odd', 'even'];

const toText = (bytes: Uint8Array) => btoa(String.fromCharCode(...bytes));
const toBytes = (text: string) => Uint8Array.from(atob(text), (letter) => letter.charCodeAt(0));

interface OpenPort {
  port: Port;
  reader: ReadableStreamDefaultReader<Uint8Array>;
  reading: Promise<void>;
}

const createSerialPort =
  (serial: Serial): PluginFactory =>
  (emit) => {
    const open = new Map<string, OpenPort>();

    /** The user has allowed it; else, or when there are several, he chooses. */
    const choosePort = async () => {
      const ports = await serial.getPorts();
      return ports.length === 1 ? ports[0]! : serial.requestPort();
    };

    const readAll = async (deviceName: string, reader: OpenPort['reader']) => {
      try {
        for (let part = await reader.read(); !part.done; part = await reader.read())
          emit('read', { data: toText(part.value) });
      } catch (error) {
        emit('error', { deviceName, error: String(error) });
      } finally {
        reader.releaseLock();
      }
    };

    const getPort = (deviceName: string) => {
      const found = open.get(deviceName);
      if (!found) throw new Error(`The port "${deviceName}" is not open`);
      return found;
    };

    return {
      open: async ({ deviceName, baudrate, dataBits, parity, stopBits }) => {
        const port = await choosePort();
        await port.open({ baudRate: baudrate, dataBits, stopBits, parity: PARITIES[parity] ?? 'none' });
        const reader = port.readable.getReader();
        open.set(deviceName, { port, reader, reading: readAll(deviceName, reader) });
      },
      write: async ({ deviceName, data }) => {
        const writer = getPort(deviceName).port.writable.getWriter();
        try {
          await writer.write(toBytes(data));
        } finally {
          writer.releaseLock();
        }
      },
      close: async ({ deviceName }) => {
        const { port, reader, reading } = getPort(deviceName);
        open.delete(deviceName);
        await reader.cancel();
        await reading;
        await port.close();
        emit('close', { deviceName });
      },
    };
  };

const { serial } = navigator as Navigator & { serial?: Serial };

/** Only where the browser has it. */
export const serialPort = serial && createSerialPort(serial);
