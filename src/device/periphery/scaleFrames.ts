/** The frames of the scale: STX, three zeros, the length of the text, the text, ETX and a checksum of two bytes. */

const STX = 2;
const ETX = 3;

/** Returns the CRC-16/XMODEM checksum after one more byte. */
export function considerByteForCrc16(crc: number, byte: number): number {
  let next = crc ^ (byte << 8);
  for (let bit = 0; bit < 8; bit++) next = next & 0x8000 ? (next << 1) ^ 0x1021 : next << 1;
  return next & 0xffff;
}

/** The checksum of everything between STX and ETX. */
const sumUp = (bytes: readonly number[]) => bytes.reduce(considerByteForCrc16, 0);

export const toBase64 = (bytes: readonly number[]): string => btoa(String.fromCharCode(...bytes));

export const fromBase64 = (text: string): number[] =>
  Array.from(atob(text), (letter) => letter.charCodeAt(0));

export function writeFrame(payload: string): number[] {
  const content = [0, 0, 0, payload.length, ...Array.from(payload, (letter) => letter.charCodeAt(0))];
  const crc = sumUp(content);
  return [STX, ...content, ETX, crc >> 8, crc & 0xff];
}

/** The text of a complete frame, or why a frame is invalid. */
export type Received =
  { payload: string } | { fault: 'CRC16 error'; calculated: number; received: number } | { fault: string };

/** Reads frames byte by byte, because the received data may end within a frame, or contain several frames. */
export class FrameReader {
  private frame: number[] = [];

  reset(): void {
    this.frame = [];
  }

  take(byte: number): Received | undefined {
    const { frame } = this;
    if (frame.length === 0 && byte !== STX) return undefined;
    frame.push(byte);
    if (frame.length < 5) return undefined;
    const end = 5 + frame[4]!;
    if (end === 5) return this.drop('RECEIVE_LEN: length is 0');
    if (frame.length === end + 1 && byte !== ETX) return this.drop('RECEIVE_ETX: ETX expected');
    if (frame.length < end + 3) return undefined;
    this.reset();
    const calculated = sumUp(frame.slice(1, end));
    const received = frame[end + 1]! * 256 + byte;
    if (calculated !== received) return { fault: 'CRC16 error', calculated, received };
    return { payload: String.fromCharCode(...frame.slice(5, end)) };
  }

  private drop(fault: string): Received {
    this.reset();
    return { fault };
  }
}
