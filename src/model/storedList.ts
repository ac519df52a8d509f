import { ignoreError } from '../core/ignoreError';
import { parseOr } from '../core/json';
import type { StoredTexts } from './storedTexts';

/**
 * Work that waits, in the order in which it came. Each piece is stored until it is done: a killed app finds it at its
 * next start. One that was done but not crossed out yet is done again then, which has to change nothing.
 */
export class StoredList<Entry> {
  private entries: Entry[] = [];

  /** For constructors of parts of the model. */
  constructor(
    private readonly texts: StoredTexts,
    private readonly name: string,
  ) {
    texts.follow(name, (text) => {
      this.entries = parseOr<Entry[]>(text, []);
    });
  }

  isEmpty(): boolean {
    return this.entries.length === 0;
  }

  /** Also where the text cannot be written it is known, as long as the app runs. */
  async add(entry: Entry): Promise<void> {
    this.entries.push(entry);
    await this.save().catch(ignoreError);
  }

  /**
   * One at a time, also those that come meanwhile. What fails is reported, and holds up no other.
   *
   * @param mayGoOn is asked before each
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
