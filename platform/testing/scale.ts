import { FrameReader, writeFrame } from '../../src/device/periphery/scaleFrames';

/** Simulates a load scale at a serial line. It reads the bytes of commands and answers with bytes. */
export class Scale {
  /** All received commands. */
  readonly commands: string[] = [];
  /** The status, and the weight in the shovel, as the scale reports them. */
  status = 'W';
  weight = '1250,5';
  isSilent = false;
  /** The number of bytes that are sent at once. */
  partLength = Number.POSITIVE_INFINITY;
  /** Whether the next answer has a wrong byte. */
  isDamaged = false;
  private readonly reader = new FrameReader();

  constructor(private readonly answer: (bytes: number[]) => void) {}

  take(bytes: Iterable<number>): void {
    for (const byte of bytes) {
      const received = this.reader.take(byte);
      if (!received) continue;
      if (!('payload' in received)) throw new Error(received.fault);
      this.commands.push(received.payload);
      if (!this.isSilent) this.send(this.getAnswer(received.payload));
    }
  }

  /** Sends a message, even without a command. */
  send(text: string): void {
    const frame = writeFrame(text);
    if (this.isDamaged) frame[6]! ^= 1;
    this.isDamaged = false;
    for (let begin = 0; begin < frame.length; begin += this.partLength)
      this.answer(frame.slice(begin, begin + this.partLength));
  }

  private getAnswer(command: string): string {
    if (command === 'STDBY_OFF') this.status = 'W';
    if (command !== 'RAD2') return 'OK';
    return [this.weight, 'kg', '3', '', this.status, '7,5', '2026-05-05', '08:15:00', '2'].join(';');
  }
}
