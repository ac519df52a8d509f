import { ignoreError } from '../../core/ignoreError';
import type { Repository } from '../repository/repository';
import type { TakenOver } from './takeOver';

type Removed = TakenOver['removed'];

const NAME = 'openRegistrationCalls';

/**
 * While the back-end is being told of a change, a mark of that is stored with what is registered no longer. A killed app
 * finds it at its next start, and tells the rest then.
 */
export class OpenCalls {
  private count = 0;
  private removed: Removed = {};

  constructor(private readonly repository: Repository) {}

  /** Stored before whatever is stored later. */
  begin(removed: Removed): void {
    this.count++;
    Object.assign(this.removed, removed);
    this.repository.savePersistantData(NAME, JSON.stringify(this.removed)).catch(ignoreError);
  }

  end(): void {
    if (--this.count > 0) return;
    this.removed = {};
    this.forget().catch(ignoreError);
  }

  /** What the last run of the app left open; nothing when it could finish. */
  async load(): Promise<Removed | undefined> {
    const text = await this.repository.loadPersistantData(NAME);
    return text === undefined ? undefined : JSON.parse(text);
  }

  forget(): Promise<void> {
    return this.repository.deletePersistantData(NAME);
  }
}
