import { ignoreError } from '../../core/ignoreError';
import type { Repository } from '../repository/repository';
import type { TakenOver } from './takeOver';

type Removed = TakenOver['removed'];

const NAME = 'openRegistrationCalls';

/**
 * While the back-end is being told of a change, a mark of that is stored with what is registered no longer. What it has
 * not heard in the end is told once more, also by the next start of a killed app.
 */
export class OpenCalls {
  private count = 0;
  private removed: Removed = {};
  private hasFailed = false;

  /** @param tell completes when what was removed, and all that is registered, is on its way */
  constructor(
    private readonly repository: Repository,
    private readonly tell: (removed: Removed) => Promise<void>,
  ) {}

  isAny(): boolean {
    return this.count > 0;
  }

  /** Stored before whatever is stored later. */
  begin(removed: Removed): void {
    this.count++;
    this.removed = { ...this.removed, ...removed };
    this.repository.savePersistantData(NAME, JSON.stringify(this.removed)).catch(ignoreError);
  }

  /**
   * The last one tells what others could not: before it, the back-end would hear of it in the wrong order.
   * It never fails.
   *
   * @param hasFailed the back-end may not know of the change, and nothing that would tell it is stored
   */
  async end(hasFailed = false): Promise<void> {
    this.hasFailed ||= hasFailed;
    if (--this.count > 0) return;
    await this.settle().catch(ignoreError);
  }

  /** Tells what the last run of the app has left open. Where a full storage refuses that, the mark stays. */
  async finish(): Promise<void> {
    const text = await this.repository.loadPersistantData(NAME);
    if (text === undefined) return;
    this.removed = { ...JSON.parse(text), ...this.removed };
    this.hasFailed = true;
    if (this.count === 0) await this.settle();
  }

  /** From now on the mark is that of others, and stays. */
  abandon(): void {
    this.count = Number.POSITIVE_INFINITY;
  }

  /** Without a delay: an answer that comes before this would bring back what has ended. */
  private async settle(): Promise<void> {
    if (this.hasFailed) await this.tell(this.removed);
    this.hasFailed = false;
    // The next change may have begun.
    if (this.count > 0) return;
    this.removed = {};
    await this.repository.deletePersistantData(NAME);
  }
}
