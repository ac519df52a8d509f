import { type LongTimer, startLongInterval, startLongTimer } from './longTimer';

/** One timer for each name: starting it again ends the former one. */
export class NamedTimers {
  private readonly running = new Map<string, LongTimer>();

  /** @param delay in milliseconds */
  start(name: string, delay: number, callback: () => void): void {
    this.stop(name);
    const run = () => {
      this.running.delete(name);
      callback();
    };
    this.running.set(name, startLongTimer(run, delay));
  }

  repeat(name: string, period: number, callback: () => void): void {
    this.stop(name);
    this.running.set(name, startLongInterval(callback, period));
  }

  /** Gives whether it was running. */
  stop(name: string): boolean {
    this.running.get(name)?.cancel();
    return this.running.delete(name);
  }
}
