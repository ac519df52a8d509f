import { Container } from './dependencyInjection';
import { FirstPage } from './firstPage';
import { type LongTimer, startLongInterval, startLongTimer } from './longTimer';

/** Timers with names. If a timer is started under a name that is in use, the earlier timer is stopped. */
export class NamedTimers {
  private readonly running = new Map<string, LongTimer>();

  /**
   * Starts a timer. If it ends before the first page of the app is shown, the callback waits for that page, because
   * most callbacks open another one.
   *
   * @param delay in milliseconds
   */
  start(name: string, delay: number, callback: () => void): void {
    this.stop(name);
    const run = () => {
      // The timer may have been stopped or started again meanwhile.
      if (this.running.get(name) !== timer) return;
      this.running.delete(name);
      callback();
    };
    const timer = startLongTimer(() => Container.get(FirstPage).afterwards(run), delay);
    this.running.set(name, timer);
  }

  repeat(name: string, period: number, callback: () => void): void {
    this.stop(name);
    this.running.set(name, startLongInterval(callback, period));
  }

  /** Returns whether the timer was running. */
  stop(name: string): boolean {
    this.running.get(name)?.cancel();
    return this.running.delete(name);
  }
}
