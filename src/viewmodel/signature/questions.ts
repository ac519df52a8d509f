import { type Observable, observable } from 'knockout';
import { quote } from '../../core/templateEngine/literals';
import { ReportingLevel } from '../../device/reporting';
import type { Job } from '../../model/data/task/job';
import type { SignatureVm } from '../signatureVm';

type Expression = string;

/** An answer that can be selected, with the remark and the photo that it requires. */
export interface Rating {
  rating: Expression;
  remark: { acquire: string; specifications: unknown[] };
  image: { acquire: string; imageRule: string };
}

export interface Question {
  question: Expression;
  ratings: Rating[];
  currentRating: Observable<number | undefined>;
}

/** The settings of a checkpoint for ratings. */
export interface RatingSettings {
  /** The sources of the questions: "host", "status" and "config". With "off", there are no questions. */
  enabled?: string[];
  beforeSignature?: string;
  /** Path of the setting with a group of questions. */
  codes?: string;
}

interface RatingDemand {
  acquire?: string;
  codes?: string;
}

type Path = string;

const isSame = (enabled: readonly string[] | undefined, only: string): boolean =>
  enabled?.length === 1 && enabled[0] === only;

/** The questions for the customer before the signature. */
export const questions = {
  /** @param collects whether to determine the questions first, if that was not done before */
  checkDoSatisfaction(collects?: boolean): boolean {
    const { satisfactionRating } = this.checkpointSettings;
    const { enabled = [] } = satisfactionRating ?? {};
    const isOff = this.signaturePalletsStorageRoom || !satisfactionRating || enabled.includes('off');
    const isAsked = !isOff && this.checkSatisfaction(enabled, collects);
    this.satisfactionEnabled(isAsked);
    return isAsked;
  },

  checkSatisfaction(enabled: readonly string[], collects?: boolean): boolean {
    if (collects && this.satisfactionQuestionsList.peek().length === 0) {
      const found = this._findQuestions(enabled);
      // Writing an empty list would also update the page.
      if (found.length > 0) this.satisfactionQuestionsList(found);
    }
    if (this.satisfactionQuestionsList().length === 0) return false;
    if (this.checkpointSettings.satisfactionRating?.beforeSignature === 'coSigner')
      this.satisfactionRatingCoSignature(true);
    return true;
  },

  /** Returns the questions for the first consignment that requires a rating, or else the questions of the settings. */
  _findQuestions(enabled: readonly string[]): Question[] {
    const jobs = this._tasksOf('job');
    const job = jobs.find((job) => this._codesOf(job).length > 0 || this._ratingDemandOf(job));
    const codes = job ? this._codesOf(job) : [];
    const ownGroup = this.checkpointSettings.satisfactionRating?.codes ?? '';
    if (codes.length > 0 && enabled.includes('host'))
      return codes
        .map((code) => ({ code, question: this.getSatisfacitonRatingFromSettings(ownGroup)[0] }))
        .filter(({ question }) => question)
        .map(({ code, question }) => ({ ...question, question: quote(code) }));
    const group = job && this._ratingDemandOf(job)?.codes;
    if (group && enabled.includes('status')) return this.getSatisfacitonRatingFromSettings(group);
    return enabled.includes('config') ? this.getSatisfacitonRatingFromSettings(ownGroup) : [];
  },

  /** Returns the questions of the back-end for a consignment. */
  _codesOf({ target }: Job): string[] {
    return target.satisfactionRating.map(({ code }) => code);
  },

  /** Returns the rating that the status of a consignment requires. */
  _ratingDemandOf({ checkpoint, currentStatus }: Job): RatingDemand | undefined {
    const flag: RatingDemand | undefined = this.baseVm.groupage.getStatusFlag(
      checkpoint,
      'job',
      currentStatus.value,
      'satisfactionRating',
    );
    return flag && (flag.acquire ?? 'no') !== 'no' ? flag : undefined;
  },

  /** Returns the consignments that get the answers. */
  _ratedJobs(): readonly Job[] {
    const jobs = this._tasksOf('job');
    const { enabled } = this.checkpointSettings.satisfactionRating ?? {};
    if (isSame(enabled, 'host')) return jobs.filter((job) => this._codesOf(job).length > 0);
    if (isSame(enabled, 'status')) return jobs.filter((job) => this._ratingDemandOf(job));
    return jobs;
  },

  /**
   * Returns the questions of a group. Its entries refer to other settings by their paths, with "/" between the parts.
   */
  getSatisfacitonRatingFromSettings(path: Path): Question[] {
    const group = this._readSetting<{ codes?: { code: Path }[] }>(path);
    const found: Question[] = [];
    for (const { code } of group?.codes ?? []) {
      const entry = this._readSetting<{ question: Expression; ratings?: { rating: Path }[] }>(code);
      if (!entry) continue;
      const ratings: Rating[] = [];
      for (const { rating } of entry.ratings ?? []) {
        const read = this._readSetting<Rating>(rating);
        if (read) ratings.push(toRating(read));
      }
      found.push({ question: entry.question, ratings, currentRating: observable() });
    }
    return found;
  },

  _readSetting<Setting>(path: Path): Setting | undefined {
    const setting = path && this.mdSettings.getSettings<Setting | undefined>(path.replace(/\//g, '.'));
    if (setting) return setting;
    // Logged only once for each path, because pages call this again and again.
    if (!this._missingPaths.has(path))
      this.reporting.report(
        ReportingLevel.CRITICAL,
        'settings',
        'viewmodel/signatureVm',
        'getSatisfacitonRatingFromSettings',
        'Error: Unknown path of satisfaction ratings',
        [['path', path]],
      );
    this._missingPaths.add(path);
    return undefined;
  },
} satisfies ThisType<SignatureVm>;

function toRating({ rating, remark, image }: Rating): Rating {
  return {
    image: { acquire: image?.acquire, imageRule: image?.imageRule },
    rating,
    remark: { acquire: remark?.acquire, specifications: remark?.specifications },
  };
}
