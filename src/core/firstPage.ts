import { mox } from '../contracts/mox';
import { Service } from './dependencyInjection';
import type { Signal } from './signal';

/** Browsers paint nothing while nobody looks. */
const LONGEST_PAINT = 1000;
/** A question may stand before the first page, and nobody there to answer it. */
const LONGEST_WAIT = 10_000;

/** Says when the driver has the first page of the app before him. What nobody sees waits for it. */
@Service()
export class FirstPage {
  /** Missing while there is nothing to wait for. */
  private waiting?: (() => unknown)[];

  /**
   * The app starts: work waits from now on, though never for ever.
   *
   * @param pageShown tells of each new page
   * @param onVisible is called when the first one is about to be painted
   */
  expect(pageShown: Signal<[viewId: string]>, onVisible: () => void): void {
    this.waiting = [];
    const patience = setTimeout(() => this.end(), LONGEST_WAIT);
    const onShown = () => {
      pageShown.remove(onShown);
      clearTimeout(patience);
      setTimeout(() => this.end(), LONGEST_PAINT);
      requestAnimationFrame(() => {
        onVisible();
        setTimeout(() => this.end());
      });
    };
    pageShown.add(onShown);
  }

  /** Runs work as soon as the first page is painted: at once, but for the start of the app. */
  afterwards(work: () => unknown): void {
    if (this.waiting) this.waiting.push(work);
    else work();
  }

  /** The same for what somebody may need earlier. Whoever calls the returned function has it begin, and waits for its end. */
  afterwardsOrSooner(work: () => Promise<void>): () => Promise<void> {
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
    // One at a time: the driver's first tap comes between them.
    for (const work of waiting) setTimeout(work);
  }
}
