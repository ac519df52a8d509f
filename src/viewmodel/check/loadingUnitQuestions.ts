import { type Observable, observable } from 'knockout';
import { ignoreError } from '../../core/ignoreError';
import type { CatalogueNode, Meta } from '../../masterData/checkCatalogue';
import type { CheckStatus } from '../../model/data/checkStatus';
import type { Process } from '../../model/data/task/process';
import type { CheckVm } from '../checkVm';
import { entriesOf, metaOf } from './checkTree';

/** One answer to a question of a loading check. */
type Answer = CheckStatus & { meta: Meta };

interface Question {
  name: string;
  meta: Meta;
  entries: Answer[];
}

/** A loading unit with the questions of its check. */
export interface CheckedLoadingUnit {
  no: string;
  type: string;
  subType: string;
  meta: Meta;
  statusList: Question[];
  /** The chosen answers. */
  status: Answer[];
  loadingCheckDone: Observable<boolean>;
}

/** Returns the answers of a question. Members whose names begin with a dot are properties of the question itself. */
const answersOf = (question: object): [name: string, answer: CatalogueNode][] =>
  Object.entries(question).filter(
    ([name, value]) => !name.startsWith('.') && typeof value === 'object' && value,
  );

/** The questions about each loading unit. */
export const loadingUnitQuestions = {
  /** Creates the questions of the catalogue, each with its answers. */
  addLoadingUnitsStatus(): Question[] {
    const list = entriesOf(this.status[0]).find(({ name }) => name === 'loadingUnits');
    return entriesOf(list).map(({ name, entries }) => ({
      name,
      meta: this._catalogue.addMeta(),
      entries: answersOf(entries).map(([answerName, answer]) =>
        Object.assign(new this._Status(), {
          value: String(answer['.status'] ?? `${name}.${answerName}`),
          flags: answer['.flags'] as CheckStatus['flags'],
          meta: this._catalogue.addMeta(),
        }),
      ),
    }));
  },

  addLoadingUnit(
    source?: Partial<Pick<CheckedLoadingUnit, 'no' | 'type' | 'subType'>> | null,
    no = '',
    appends?: boolean,
  ): CheckedLoadingUnit | true {
    const unit: CheckedLoadingUnit = {
      no: source?.no ?? no,
      type: source?.type ?? '',
      subType: source?.subType ?? '',
      meta: this._catalogue.addMeta(),
      statusList: this.addLoadingUnitsStatus(),
      status: [],
      loadingCheckDone: observable(false),
    };
    if (source && !appends) return unit;
    this.loadingUnitList.push(unit);
    return true;
  },

  setLoadingUnitsFromProcess(tours: readonly Process[]): void {
    for (const { target } of tours)
      for (const unit of target.loadingUnitList) this.addLoadingUnit(unit, '', true);
  },

  /** Removes the active unit. */
  deleteLoadingUnit(): false {
    const active = this.activeData() as { no?: string } | undefined;
    const unit = active?.no && this.loadingUnitList().find(({ no }) => no === active.no);
    if (unit) this.loadingUnitList.remove(unit);
    return false;
  },

  /** Unchecks an answer. If it is not checked, updates the number of answered questions of the unit instead. */
  uncheckData(answer: Answer): void {
    const question = this.activeData();
    const unit = this.parentData();
    if (answer.meta.checked()) answer.meta.checked(false);
    else if (unit) {
      const { counter } = metaOf(unit);
      const isAnswered = entriesOf(question).some((entry) => metaOf(entry).checked());
      counter(isAnswered ? counter() + 1 : Math.max(counter() - 1, 0));
    }
    this.checkLoadingCheckDone();
  },

  /** Whether every question about every unit is answered. Questions that offer no answers are ignored. */
  checkLoadingCheckDone(): boolean {
    const units = this.loadingUnitList();
    const isDone =
      units.length > 0 &&
      units.every(
        ({ meta, statusList }) =>
          meta.counter() === statusList.filter(({ entries }) => entries.length).length,
      );
    this.loadingCheckDone(isDone);
    return isDone;
  },

  /** Copies the checked answers into the result and starts to save it. */
  saveLoadingUnitData(): true {
    for (const unit of this.loadingUnitList())
      unit.status = unit.statusList
        .reduce<Answer[]>((answers, { entries }) => answers.concat(entries), [])
        .filter(({ meta }) => meta.checked());
    const answered = this.loadingUnitList().filter(({ status }) => status.length);
    const { loadingUnitList } = this.data();
    // If an earlier attempt to save has failed, its units are still in the list.
    loadingUnitList.remove(({ no }) => answered.some((unit) => unit.no === no));
    loadingUnitList.push(...answered.map(({ no, type, subType, status }) => ({ no, type, subType, status })));
    this.saveData().catch(ignoreError);
    return true;
  },
} satisfies ThisType<CheckVm>;
