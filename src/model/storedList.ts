import { ignoreError } from '../core/ignoreError';
import { parseOr } from '../core/json';
import type { StoredTexts } from './storedTexts';

/**
 * A list of work that is done in order. Each entry is stored until it is done, so that the next start can continue if
 * the app is killed. This start may repeat an entry that was already done, which must not change anything.
 */
export class StoredList<Entry> {
  private entries: Entry[] = [];

  /** Must be called in a constructor, so that the list exists when the stored texts are read. */
  constructor(
    private readonly texts: StoredTexts,
    private readonly name: string,
  ) {
    texts.subscribe(name, (text) => {
      this.entries = parseOr<Entry[]>(text, []);
    });
  }

  isEmpty(): boolean {
    return this.entries.length === 0;
  }

  /** Adds an entry. If it cannot be stored, it is kept until the app ends. */
  async add(entry: Entry): Promise<void> {
    this.entries.push(entry);
    await this.save().catch(ignoreError);
  }

  /**
   * Does the work for all entries, one after the other, including those that are added meanwhile. If one fails, the
   * error is reported and the next one follows.
   *
   * @param mayGoOn is called before each entry; if it returns false, the rest stays in the list
   */
  async carryOut(work: (entry: Entry) => unknown, mayGoOn: () => boolean): Promise<void> {
    while (this.entries.length > 0 && mayGoOn()) {
      const [entry] = this.entries;
      try {
        await work(entry!);
      } catch (error) {
        ignoreError(error);
      }
      this.entries.shift();
      await this.save().catch(ignoreError);
    }
  }

  private save(): Promise<void> {
    return this.texts.save(this.name, this.isEmpty() ? null : JSON.stringify(this.entries));
  }
}
