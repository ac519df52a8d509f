import { ignoreError } from '../../core/ignoreError';
import type { Repository } from '../repository/repository';
import type { AppliedEntry } from './applyEntry';

type Removed = AppliedEntry['removed'];

const NAME = 'openRegistrationCalls';

/**
 * Sends the registration again if the back-end may have missed a change of it. While a change is being sent, the device
 * stores a mark, which contains the items that the change has ended. If the app is killed meanwhile, the next start
 * finds the mark, and sends the registration again. The same happens if `end` is called with `hasFailed`, because a
 * change has failed and is not stored for later.
 */
export class UnconfirmedChanges {
  private count = 0;
  private removed: Removed = {};
  private hasFailed = false;

  /** @param resend sends the ended items and the present registration; resolves when they are in the queue */
  constructor(
    private readonly repository: Repository,
    private readonly resend: (removed: Removed) => Promise<void>,
  ) {}

  isAny(): boolean {
    return this.count > 0;
  }

  /**
   * Stores that a change is being sent, and which items it ends. Callers need not wait, because the database writes in
   * the order of the calls.
   */
  begin(removed: Removed): void {
    this.count++;
    this.removed = { ...this.removed, ...removed };
    this.repository.savePersistantData(NAME, JSON.stringify(this.removed)).catch(ignoreError);
  }

  /**
   * Ends a change. When no other change is open, the registration is sent again if any of the changes has failed. If it
   * were sent earlier, the changes could reach the back-end in the wrong order. Never rejects.
   *
   * @param hasFailed whether the back-end may not know of the change, and no request with it is stored
   */
  async end(hasFailed = false): Promise<void> {
    this.hasFailed ||= hasFailed;
    if (--this.count > 0) return;
    await this.settle().catch(ignoreError);
  }

  /**
   * Sends the registration again if a mark is still stored. The mark stays if the device is too full to store the
   * requests.
   */
  async finish(): Promise<void> {
    const text = await this.repository.loadPersistantData(NAME);
    if (text === undefined) return;
    this.removed = { ...JSON.parse(text), ...this.removed };
    this.hasFailed = true;
    if (this.count === 0) await this.settle();
  }

  /**
   * Stops this object from sending or deleting anything, because the mark now belongs to another `UnconfirmedChanges`.
   */
  abandon(): void {
    this.count = Number.POSITIVE_INFINITY;
  }

  /**
   * Sends the registration again at once if a change has failed, and deletes the mark. If an answer of the back-end
   * came first, it would restore items whose registration has ended.
   */
  private async settle(): Promise<void> {
    if (this.hasFailed) await this.resend(this.removed);
    this.hasFailed = false;
    // Another change may have begun, which still needs the mark.
    if (this.count > 0) return;
    this.removed = {};
    await this.repository.deletePersistantData(NAME);
  }
}
