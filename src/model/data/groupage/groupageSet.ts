import { observableArray } from 'knockout';
import { applyMixin } from '../../../core/applyMixin';
import { Container, Inject } from '../../../core/dependencyInjection';
import { ErrorHandler } from '../../../core/errorHandler';
import { Signal } from '../../../core/signal';
import { MdSettings } from '../../../masterData/mdSettings';
import type { MasterUnit } from '../task/masterUnit';
import type { Processing } from '../task/processing';
import type { Transaction } from '../task/transaction';
import type { Unit } from '../task/unit';
import type { TaskLevel } from '../taskLevel';
import { adding } from './adding';
import { changes } from './changes';
import { grouping, type TransactionGroup } from './grouping';
import { idChanges } from './idChanges';
import { JobCollection } from './jobCollection';
import { masterUnits } from './masterUnits';
import { matching } from './matching';
import { reading } from './reading';
import { RelationList } from './relationList';
import { removing } from './removing';
import type { CompiledRule, Rule } from './rule';
import { type SortCriteria, sorting } from './sorting';
import { ProcessCollection, TransactionCollection, UnitCollection } from './taskCollections';
import { makeIdMap, makeList, type Task } from './taskTypes';
import type { TransactionMatch } from './transactionMatch';

const operations = {
  ...adding,
  ...changes,
  ...grouping,
  ...idChanges,
  ...masterUnits,
  ...matching,
  ...reading,
  ...removing,
  ...sorting,
};
type Operations = typeof operations;

export interface GroupageSet extends Operations {}

/** Something that is about to be added to a set. View models give it a display state first. */
export interface SetChange {
  type: 'add';
  /** "process", "transaction", "job", "unit", "traMatch", "transactionGroup" or "master" */
  itemType: string;
  // biome-ignore lint/suspicious/noExplicitAny: `itemType` determines what it is
  item: any;
}

/** A check that returns whether a task is to be removed from the set, because its screen no longer shows it. */
export interface RemovalCheck {
  // biome-ignore lint/suspicious/noExplicitAny: the function knows its level and its parameters
  func: (task: any, params: any) => unknown;
  params?: unknown;
}

/** The checks of each level by their names. */
export type RemovalChecks = Record<TaskLevel, Record<string, RemovalCheck> | null | undefined>;

/**
 * Tours, stops, consignments and packages with their relations. The cache has one set for the whole device. Every
 * screen, and every answer of the back-end, has its own. Settings and templates use the names of its lists.
 */
export class GroupageSet {
  @Inject(() => ErrorHandler) readonly errorHandler!: ErrorHandler;
  @Inject(() => MdSettings) readonly mdSettings!: MdSettings;

  readonly process = makeList(new ProcessCollection());
  readonly pro = this.process;
  readonly transaction = makeList(new TransactionCollection());
  readonly tra = this.transaction;
  readonly job = makeList(new JobCollection());
  readonly unit = makeList(new UnitCollection());
  readonly uni = this.unit;
  /** The stops, grouped into containers. The driver sees the stops of one container as one stop. */
  readonly traMatchCon = observableArray<TransactionMatch>();
  readonly traGroups = observableArray<TransactionGroup>();
  /** The packages, grouped by the label that the packages of a group share (`masterRefIdLabel`). */
  readonly masterRefCon = observableArray<MasterUnit>();
  /** Packages that represent a group of packages. The members of the group are in `subUnit`. */
  readonly _carriers = new Set<Unit>();
  /** The relations, by the level of their parents. */
  readonly _relations = { pro: new RelationList(), tra: new RelationList(), job: new RelationList() };
  readonly relProTra = this._relations.pro.relations;
  readonly relTraJob = this._relations.tra.relations;
  readonly relJobUni = this._relations.job.relations;
  readonly _idMap = makeIdMap();
  readonly beforeChangeEvent = new Signal<[change: SetChange]>();
  checkRemoval: RemovalChecks = { pro: {}, tra: {}, job: {}, uni: {} };
  /** Changed stops. They may now belong to another container (`TransactionMatch`) or group, which is checked later. */
  readonly changedTransactionQueue: Transaction[] = [];
  _recheckTimer?: ReturnType<typeof setTimeout>;
  sortCriterias?: SortCriteria;
  /** The processing in which the owner of the set works. Only the model reads it. */
  processingRef?: Processing;
  traMatchRule?: CompiledRule;
  traGroupRule?: CompiledRule;

  /** Without `matchRule`, the driver sees each stop separately. Without `groupRule`, there are no groups of stops. */
  constructor(matchRule?: Rule, groupRule?: Rule) {
    Container.fillInjectionsOf(this);
    this.setTraMatchRule(matchRule);
    this.setTraGroupRule(groupRule);
  }

  /** The tasks by checkpoint and level. Made again at each access, because updates change checkpoints. */
  get checkpointMap(): Record<string, Record<TaskLevel, Task[]>> {
    const map: Record<string, Record<TaskLevel, Task[]>> = Object.create(null);
    this.forEachItem((task, level) => {
      if (!task.checkpoint) return;
      map[task.checkpoint] ??= { pro: [], tra: [], job: [], uni: [] };
      map[task.checkpoint]![level].push(task);
    });
    return map;
  }

  /**
   * Copies all tasks with their relations. The copy has the same rules.
   *
   * @param withoutDeleted leaves out deleted tasks
   */
  clone(withoutDeleted = false): GroupageSet {
    const copy = new GroupageSet();
    copy.traMatchRule = this.traMatchRule;
    copy.traGroupRule = this.traGroupRule;
    // The copies by their original tasks. Ids cannot be the keys: several tasks may share an id, and none may be lost.
    const copies = new Map<unknown, Task>();
    this.forEachItem((task) => {
      if (!withoutDeleted || !task.toTime) copies.set(task, copy._insert(task.clone()));
    });
    copy._copyRelations(this, copies);
    copy.finalizeInsert();
    return copy;
  }
}

applyMixin(GroupageSet.prototype, operations);
