import type { ExecuteRequest, ResultEntry } from '../../src/device/sqlite/plugin';
import { openSyncFile, type SyncFile } from '../syncFile';
import { openWithRetries } from './databaseLock';
import { findCachedAnswer, parseStartupCache, type StartupCache } from './startupCache';

/**
 * Stores the answers for the next start in a file next to the databases, so that they can be read without the database
 * engine. If a full or broken storage keeps wrong answers, no harm is done, because each start compares them with the
 * database.
 */
export class StartupCacheFile {
  private constructor(
    /** Missing if the browser has no room for a new file. Then no answers are stored. */
    private readonly file?: SyncFile,
    private text = '',
    public kept = parseStartupCache(text),
  ) {}

  /** Opens the file. The caller must have the lock of the databases. */
  static async open(): Promise<StartupCacheFile> {
    const folder = await navigator.storage.getDirectory();
    const handle = await folder.getFileHandle('startAnswers', { create: true }).catch(() => undefined);
    if (!handle) return new StartupCacheFile();
    const file = await openWithRetries(() => openSyncFile(handle));
    const bytes = new Uint8Array(file.getSize());
    try {
      file.read(bytes, { at: 0 });
    } catch {
      // If the file cannot be read, the app starts without stored answers.
    }
    return new StartupCacheFile(file, new TextDecoder().decode(bytes));
  }

  /**
   * Returns whether the stored answer to the query is the same as `answer`. Also returns true if there is no stored
   * answer.
   */
  agrees(query: ExecuteRequest, answer: ResultEntry[]): boolean {
    const known = findCachedAnswer(this.kept, query);
    return !known || JSON.stringify(known) === JSON.stringify(answer);
  }

  keep(kept: StartupCache): void {
    const text = JSON.stringify(kept);
    if (!this.file || text === this.text) return;
    this.forget();
    try {
      this.file.write(new TextEncoder().encode(text), { at: 0 });
      this.text = text;
      this.kept = kept;
    } catch {
      this.empty();
    }
  }

  /** Deletes the stored answers. When this returns, no later start can read them. */
  forget(): void {
    if (this.text) this.empty();
  }

  private empty(): void {
    this.text = '';
    this.kept = undefined;
    try {
      this.file?.truncate(0);
      this.file?.flush();
    } catch {}
  }
}
