import type { PluginFactory } from '../bridge';

/** A serial port of the browser, with the members that the app uses. TypeScript has no type for it. */
interface Port {
  /** Null if the device was removed. */
  readonly readable: ReadableStream<Uint8Array> | null;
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
  reader?: ReadableStreamDefaultReader<Uint8Array>;
  reading?: Promise<void>;
  isClosing?: boolean;
}

const createSerialPort =
  (serial: Serial): PluginFactory =>
  (emit) => {
    const open = new Map<string, OpenPort>();

    /** Returns the port that the user has allowed. If there is none or more than one, the user chooses. */
    const choosePort = async () => {
      const ports = await serial.getPorts();
      return ports.length === 1 ? ports[0]! : serial.requestPort();
    };

    const readStream = async (deviceName: string, reader: ReadableStreamDefaultReader<Uint8Array>) => {
      try {
        for (let part = await reader.read(); !part.done; part = await reader.read())
          emit('read', { data: toText(part.value) });
      } catch (error) {
        emit('error', { deviceName, error: String(error) });
      } finally {
        reader.releaseLock();
      }
    };

    /** Reads until the port is closed. After a transmission error, the browser ends the stream and offers a new one. */
    const readAll = async (deviceName: string, line: OpenPort) => {
      let last: Port['readable'] = null;
      while (!line.isClosing && line.port.readable && line.port.readable !== last) {
        last = line.port.readable;
        line.reader = last.getReader();
        await readStream(deviceName, line.reader);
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
        const line: OpenPort = { port };
        line.reading = readAll(deviceName, line);
        open.set(deviceName, line);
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
        const line = getPort(deviceName);
        open.delete(deviceName);
        line.isClosing = true;
        // This fails if the stream has already ended by itself.
        await line.reader?.cancel().catch(() => undefined);
        await line.reading;
        await line.port.close();
        emit('close', { deviceName });
      },
    };
  };

const { serial } = navigator as Navigator & { serial?: Serial };

/** Undefined if the browser has no serial ports. */
export const serialPort = serial && createSerialPort(serial);
