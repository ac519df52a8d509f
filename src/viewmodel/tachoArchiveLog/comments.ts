import { moment } from '../../core/date';
import { ignoreError } from '../../core/ignoreError';
import { startLongInterval } from '../../core/longTimer';
import type { Image } from '../../model/data/image';
import { TachoArchiveComment } from '../../model/data/tachoArchiveComment';
import type { TachoArchiveLogVm } from '../tachoArchiveLogVm';
import { type Entry, type EntryKind, entryTests, findByHash, kindOf } from './logEntries';

const SECOND = 1000;

interface Subject {
  kind: EntryKind;
  hash: string;
  /**
   * Identifies an organizer task instead of the hash. It is the id of the first appointment, or else the task's own id.
   */
  id?: string | number;
}

/** Returns the entry to which a comment belongs, in the form for the back-end. Faults have no comments. */
function subjectOf(entry?: Entry): Subject | undefined {
  const kind = kindOf(entry);
  if (!entry || !kind || kind === 'fault') return undefined;
  if (!entryTests.isOrganizerTask(entry)) return { kind, hash: entry.hash };
  return { kind, hash: '', id: entry.appointmentList[0]?.id || entry.id };
}

/** Comments of the driver and of the office on entries. */
export const comments = {
  getCommentsForEntry({ commentHashes }: Pick<Entry, 'commentHashes'>): TachoArchiveComment[] {
    return findByHash(this.tachoArchiveCommentList(), commentHashes);
  },

  /** Creates a comment, which is shown at once. Resolves when it is stored; it is sent as soon as possible. */
  async generateNewComment(images?: readonly Image[]): Promise<void> {
    const subject = subjectOf(this.activeData());
    if (!subject) return;
    const text = this._getCommentText();
    const comment = Object.assign(new TachoArchiveComment(), { text, timestamp: moment() });
    this.commentsForActiveEntry.push(comment);
    await this.registration.sendInsertComment(subject.kind, subject.hash, subject.id, text, images);
  },

  /** Returns the typed comment, or the default text for a comment that only has photos. */
  _getCommentText(): string {
    if (!this.commentText())
      this.commentText(this.mdSettings.getSettings('tachoArchiveLog.commentTextPhotoOnly'));
    return this.commentText();
  },

  async getTachoArchiveComments(hashes: string[]): Promise<void> {
    if (hashes.length > 0) await this.model.getTachoArchiveComments(hashes);
  },

  async getTachoArchiveCommentsForItem(): Promise<void> {
    const subject = subjectOf(this.activeData());
    if (subject) await this.model.getTachoArchiveCommentsForItem(subject.kind, subject.hash, subject.id ?? 0);
  },

  /** Requests the comments on the active entry again and again, until they have arrived. */
  startDelayCommentReqTimer(): true {
    this.stopDelayCommentReqTimer();
    this.delayCommentReqTimer = startLongInterval(
      () => this.onTimerResult().catch(ignoreError),
      this.delayCommentReqTimerPeriod() * SECOND,
    );
    return true;
  },

  stopDelayCommentReqTimer(): boolean {
    const timer = this.delayCommentReqTimer;
    timer?.cancel();
    this.delayCommentReqTimer = undefined;
    return !!timer;
  },

  async onTimerResult(): Promise<void> {
    const timer = this.delayCommentReqTimer;
    await this.getTachoArchiveCommentsForItem();
    // The driver may have selected another entry meanwhile, which has a timer of its own.
    if (this.delayCommentReqTimer !== timer) return;
    const entry = this.activeData();
    this.commentsForActiveEntry(entry ? this.getCommentsForEntry(entry) : []);
    this.stopDelayCommentReqTimer();
  },
} satisfies ThisType<TachoArchiveLogVm>;
