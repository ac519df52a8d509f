import { type Observable, type ObservableArray, observable } from 'knockout';
import type { CatalogueNode, Meta } from '../../application/checkCatalogue';
import { evaluateExpression } from '../../core/codeBinder';
import { ignoreError } from '../../core/ignoreError';
import type { LoadingUnit } from '../../model/data/loadingUnit';
import { VehicleCheckStatus } from '../../model/data/vehicleCheckStatus';
import type { VehicleCheckVm } from '../vehicleCheckVm';
import { entriesOf, metaOf } from './checkTree';

/** One answer to a question of a loading check. */
type Answer = VehicleCheckStatus & { meta: Meta };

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

/** Names with a leading dot are properties of the question itself. */
const answersOf = (question: object): CatalogueNode[] =>
  Object.entries(question)
    .filter(([name, value]) => !name.startsWith('.') && typeof value === 'object' && value)
    .map(([, value]) => value);

/** The loading units that a vehicle can carry, and the questions about each unit that is loaded. */
export const loadingUnits = {
  /** @param vehicleType "truck" or "trailer": what is to carry them */
  getFilteredLoadingUnitData(searchText = '', vehicleType?: string): LoadingUnit[] {
    const filter = this.mdSettings.getSettings(
      'vehicleCheck.useLoadingUnitMasterDataList.filterLoadingUnitData',
    );
    const isOffered = (loadingUnit: LoadingUnit): boolean => {
      try {
        return !filter || !!evaluateExpression(filter, { self: this, loadingUnit, type: vehicleType });
      } catch (error) {
        // An offer too many does less harm than a missing one.
        console.error(error instanceof Error ? error.message : error);
        return true;
      }
    };
    const text = searchText.toLowerCase();
    const units = this.baseVm.loadingUnit?.data().loadingUnits() ?? [];
    return units.filter((unit) => isOffered(unit) && unit.equipmentId?.toLowerCase().includes(text));
  },

  /** Fills a list with what was found. A unit whose number was typed in full is selected. */
  searchForLoadingUnit(
    searchText: string | undefined,
    list: ObservableArray<LoadingUnit>,
    selected: Observable<LoadingUnit | null | undefined>,
    vehicleType: string,
  ): void {
    const order = this.mdSettings.getSettings(
      'vehicleCheck.useLoadingUnitMasterDataList.sortLoadingUnitLists',
    );
    const direction = order === 'ascending' ? 1 : -1;
    const found = this.getFilteredLoadingUnitData(searchText, vehicleType).sort(
      (a, b) => direction * a.equipmentId.localeCompare(b.equipmentId),
    );
    list(found);
    const [unit] = found;
    if (found.length === 1 && searchText && !selected() && unit.equipmentId === searchText) selected(unit);
  },

  /** The questions of the catalogue, each with its answers. */
  addLoadingUnitsStatus(): Question[] {
    const list = entriesOf(this.status[0]).find(({ name }) => name === 'loadingUnits');
    return entriesOf(list).map(({ name, entries }) => ({
      name,
      meta: this.mdStatusVehicleCheck.addMeta(),
      entries: answersOf(entries).map((answer) =>
        Object.assign(new VehicleCheckStatus(), {
          value: String(answer['.status']),
          flags: answer['.flags'] as VehicleCheckStatus['flags'],
          meta: this.mdStatusVehicleCheck.addMeta(),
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
      meta: this.mdStatusVehicleCheck.addMeta(),
      statusList: this.addLoadingUnitsStatus(),
      status: [],
      loadingCheckDone: observable(false),
    };
    if (source && !appends) return unit;
    this.loadingUnitList.push(unit);
    return true;
  },

  /** Removes the unit that is active. */
  deleteLoadingUnit(): false {
    const active = this.activeData() as { no?: string } | undefined;
    const unit = active?.no && this.loadingUnitList().find(({ no }) => no === active.no);
    if (unit) this.loadingUnitList.remove(unit);
    return false;
  },

  /** Takes an answer back, or counts the question of a new one as answered. */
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

  /** Every question about every unit is answered. What has no answers is no question. */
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

  /** Puts the answers into the result and starts to save it. */
  saveLoadingUnitData(): true {
    for (const unit of this.loadingUnitList())
      unit.status = unit.statusList
        .reduce<Answer[]>((answers, { entries }) => answers.concat(entries), [])
        .filter(({ meta }) => meta.checked());
    const answered = this.loadingUnitList().filter(({ status }) => status.length);
    const { loadingUnitList } = this.data();
    // Saving may be tried again.
    loadingUnitList.remove(({ no }) => answered.some((unit) => unit.no === no));
    loadingUnitList.push(...answered.map(({ no, type, subType, status }) => ({ no, type, subType, status })));
    this.saveData().catch(ignoreError);
    return true;
  },
} satisfies ThisType<VehicleCheckVm>;
