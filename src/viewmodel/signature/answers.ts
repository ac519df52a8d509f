import { EditState, type SatisfactionRating } from '../../model/data/satisfactionRating';
import type { SignatureVm } from '../signatureVm';
import type { Rating } from './questions';

/** An answer that was selected on a page. */
export interface Selection {
  /** The text of the question, which is also the code of the answer. */
  question: string;
  value: number;
  rating?: Rating;
}

const SKIPPED = 4;

/** The customer's rating of the delivery. */
export const answers = {
  setSatisfaction(selection: Selection): void {
    this._answerQuestion(selection);
    if (selection.value !== SKIPPED) this.satisfactionSkipped(false);
    this._followAnswers();
  },

  skipSatisfaction(selection: Selection): void {
    selection.value = SKIPPED;
    this._answerQuestion(selection);
    const skipped = this.satisfactionList().filter(({ rating }) => rating === SKIPPED);
    if (skipped.length === this.satisfactionQuestionsList().length) this.satisfactionSkipped(true);
    this._followAnswers();
  },

  _answerQuestion(selection: Selection): void {
    const { question, value, rating } = selection;
    const answer = { question, value, rating: rating as unknown as SatisfactionRating['flags'] };
    this.satisfactionList(this.baseVm.groupage.setSatisfaction(answer, [...this.satisfactionList()]));
    this.activeSatisfactionRating = selection;
    this.currentSatisfactionRating = this.getCurrentSatisfactionRating() ?? null;
  },

  _followAnswers(): void {
    this.checkAndSetSatisfactionRatingDone();
    this.checkShowSignatureField();
  },

  checkAndSetSatisfactionRatingDone(): void {
    if (this.satisfactionList().length === this.satisfactionQuestionsList().length)
      this.satisfactionRatingDone(true);
  },

  getCurrentSatisfactionRating(): SatisfactionRating | undefined {
    const active = this.activeSatisfactionRating;
    return this.satisfactionList().find(({ code }) => code === active?.question);
  },

  getSatisfactionImages(): true {
    const rule = this.activeSatisfactionRating?.rating?.image.imageRule;
    const rating = this.getCurrentSatisfactionRating();
    return this.baseVm.image.getImagesFromSatisfactionRating(rating, 'SATISFACTION_RATING', rule);
  },

  /** Whether the answer asks for a remark. */
  checkSatisfactionRemark(): boolean {
    const { editStateRemark = EditState.NO } = this.currentSatisfactionRating ?? {};
    return editStateRemark !== EditState.NO;
  },

  checkSatisfactionImage(): boolean {
    const { editStateImage = EditState.NO } = this.currentSatisfactionRating ?? {};
    return editStateImage !== EditState.NO;
  },

  /** Deletes the current answer if its mandatory remark or photo is missing. */
  checkEditStateSatisfactionRating(name: 'remark' | 'image'): void {
    const current = this.currentSatisfactionRating;
    const state = name === 'remark' ? current?.editStateRemark : current?.editStateImage;
    if (state !== EditState.MANDATORY) return;
    this.deleteSatisfactionRating();
    this.activeSatisfactionRating = null;
    this.currentSatisfactionRating = null;
  },

  deleteSatisfactionRating(): void {
    const active = this.activeSatisfactionRating;
    this.satisfactionList(this.satisfactionList().filter(({ code }) => code !== active?.question));
    this._followAnswers();
  },

  getSatisfactionByKey(key: string, value: unknown): number {
    return this.baseVm.groupage.getSatisfactionByKey(key, value, this.satisfactionList());
  },

  /**
   * Saves the answers in the consignments. Returns false if there are none, or if the goods were left because nobody
   * was there.
   */
  saveSatisfaction(): boolean {
    if (this.depositFlag()) this.satisfactionList([]);
    const list = [...this.satisfactionList()];
    if (list.length === 0) return false;
    for (const job of this._ratedJobs()) {
      job.currentStatus.satisfactionRating = list;
      job.changed = true;
    }
    return true;
  },
} satisfies ThisType<SignatureVm>;
