import { mox } from '../contracts/mox';
import { Service } from './dependencyInjection';
import type { Signal } from './signal';

/** Milliseconds after which work no longer waits until the page is painted. Browsers do not paint a hidden page. */
const PAINT_TIMEOUT = 1000;
/**
 * Milliseconds after which work no longer waits for the first page. The app may ask the driver a question before that
 * page, and nobody may be there to answer.
 */
const TIMEOUT = 10_000;

/** Delays work that has no visible result until the first page of the app is shown. */
@Service()
export class FirstPage {
  /** The delayed work. Undefined while there is nothing to wait for. */
  private waiting?: (() => unknown)[];

  /**
   * Called at the start of the app. From now on, work waits for the first page, but not for ever.
   *
   * @param pageShown dispatched for each new page
   * @param onVisible called when the first page is about to be painted
   */
  expect(pageShown: Signal<[viewId: string]>, onVisible: () => void): void {
    this.waiting = [];
    const timer = setTimeout(() => this.end(), TIMEOUT);
    const onShown = () => {
      pageShown.remove(onShown);
      clearTimeout(timer);
      setTimeout(() => this.end(), PAINT_TIMEOUT);
      requestAnimationFrame(() => {
        onVisible();
        setTimeout(() => this.end());
      });
    };
    pageShown.add(onShown);
  }

  /** Runs the work as soon as the first page is painted, or at once if that has happened already. */
  afterwards(work: () => unknown): void {
    if (this.waiting) this.waiting.push(work);
    else work();
  }

  /**
   * Like `afterwards`, for work that may be needed earlier. The returned function begins the work if it has not begun,
   * and resolves when it is done.
   */
  afterwardsOrOnDemand(work: () => Promise<void>): () => Promise<void> {
    let done: Promise<void> | undefined;
    const begin = () => {
      done ??= work();
      return done;
    };
    this.afterwards(begin);
    return begin;
  }

  private end(): void {
    const { waiting = [] } = this;
    this.waiting = undefined;
    mox.hasStarted = true;
    // Each piece of work gets a task of its own, so that the driver's first tap is handled between them.
    for (const work of waiting) setTimeout(work);
  }
}
