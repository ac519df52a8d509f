import type { ExecuteRequest, ResultEntry } from '../../src/device/sqlite/plugin';
import { openSyncFile, type SyncFile } from '../syncFile';
import { openWhenFree } from './exclusiveUse';
import { findAnswer, type KeptAnswers, readKeptAnswers } from './keptAnswers';

/**
 * Keeps answers beside the databases. Reading them needs no engine. A device that is full or worn out fails here without
 * harm: each start compares them with its database.
 */
export class AnswerFile {
  private constructor(
    /** Missing where a full browser refuses a new one: nothing is kept. */
    private readonly file?: SyncFile,
    private text = '',
    public kept = readKeptAnswers(text),
  ) {}

  /** For whoever holds the lock of the databases. */
  static async open(): Promise<AnswerFile> {
    const folder = await navigator.storage.getDirectory();
    const handle = await folder.getFileHandle('startAnswers', { create: true }).catch(() => undefined);
    if (!handle) return new AnswerFile();
    const file = await openWhenFree(() => openSyncFile(handle));
    const bytes = new Uint8Array(file.getSize());
    try {
      file.read(bytes, { at: 0 });
    } catch {
      // A place that cannot be read holds no answers, and nobody up.
    }
    return new AnswerFile(file, new TextDecoder().decode(bytes));
  }

  /** Nothing else is kept for this question. */
  agrees(question: ExecuteRequest, answer: ResultEntry[]): boolean {
    const known = findAnswer(this.kept, question);
    return !known || JSON.stringify(known) === JSON.stringify(answer);
  }

  keep(kept: KeptAnswers): void {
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

  /** When this returns, no later start can read the answers. */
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
