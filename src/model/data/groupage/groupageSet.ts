import { observableArray } from 'knockout';
import { Container, Inject } from '../../../core/dependencyInjection';
import { ErrorHandler } from '../../../core/errorHandler';
import { joinMembers } from '../../../core/joinMembers';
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
import { JobCollection } from './jobCollection';
import { keys } from './keys';
import { masterUnits } from './masterUnits';
import { matching } from './matching';
import { reading } from './reading';
import { RelationList } from './relationList';
import { removing } from './removing';
import type { CompiledRule, Rule } from './rule';
import { type SortCriteria, sorting } from './sorting';
import { ProcessCollection, TransactionCollection, UnitCollection } from './taskCollections';
import { makeIdMap, makeList, type Task } from './tasks';
import type { TransactionMatch } from './transactionMatch';

const operations = {
  ...adding,
  ...changes,
  ...grouping,
  ...keys,
  ...masterUnits,
  ...matching,
  ...reading,
  ...removing,
  ...sorting,
};
type Operations = typeof operations;

export interface GroupageSet extends Operations {}

/** Something that is about to become part of a set, so that a view model can give it a display state. */
export interface SetChange {
  type: 'add';
  /** "process", "transaction", "job", "unit", "traMatch", "transactionGroup" or "master" */
  itemType: string;
  // biome-ignore lint/suspicious/noExplicitAny: its type says what it is
  item: any;
}

/** Tells of a task whether it is no longer to be seen. */
export interface RemovalCheck {
  // biome-ignore lint/suspicious/noExplicitAny: the function knows its level and its parameters
  func: (task: any, params: any) => unknown;
  params?: unknown;
}

/** By name. */
export type RemovalChecks = Record<TaskLevel, Record<string, RemovalCheck> | null | undefined>;

/**
 * Tours, stops, consignments and packages with what relates them. The cache holds those of the whole device; every
 * screen, every answer and every update has a set of its own. Settings and templates read its lists by their names.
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
  /** The stops that belong together. */
  readonly traMatchCon = observableArray<TransactionMatch>();
  readonly traGroups = observableArray<TransactionGroup>();
  /** The packages by master label. */
  readonly masterRefCon = observableArray<MasterUnit>();
  /** Packages with a list of others that they stand for. */
  readonly _carriers = new Set<Unit>();
  /** By the level of the parents. */
  readonly _relations = { pro: new RelationList(), tra: new RelationList(), job: new RelationList() };
  readonly relProTra = this._relations.pro.relations;
  readonly relTraJob = this._relations.tra.relations;
  readonly relJobUni = this._relations.job.relations;
  readonly _idMap = makeIdMap();
  readonly beforeChangeEvent = new Signal<[change: SetChange]>();
  checkRemoval: RemovalChecks = { pro: {}, tra: {}, job: {}, uni: {} };
  /** Stops that have changed and may belong elsewhere now. */
  readonly changedTransactionQueue: Transaction[] = [];
  _recheckTimer?: ReturnType<typeof setTimeout>;
  sortCriterias?: SortCriteria;
  /** Within which the owner edits the set. Only the model reads it. */
  processingRef?: Processing;
  traMatchRule?: CompiledRule;
  traGroupRule?: CompiledRule;

  /** Without rules every stop stands alone, and there are no groups. */
  constructor(matchRule?: Rule, groupRule?: Rule) {
    Container.fillInjectionsOf(this);
    this.setTraMatchRule(matchRule);
    this.setTraGroupRule(groupRule);
  }

  /** The tasks by checkpoint and level. Made at each reading, since updates change checkpoints. */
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
   * Copies of all tasks with their relations, put together by the same rules.
   *
   * @param withoutDeleted leaves out what has a deletion time
   */
  clone(withoutDeleted = false): GroupageSet {
    const copy = new GroupageSet();
    copy.traMatchRule = this.traMatchRule;
    copy.traGroupRule = this.traGroupRule;
    // Tasks that share an id are told apart, so that a copy loses none of them.
    const copies = new Map<unknown, Task>();
    this.forEachItem((task) => {
      if (!withoutDeleted || !task.toTime) copies.set(task, copy._insert(task.clone()));
    });
    copy._copyRelations(this, copies);
    copy.finalizeInsert();
    return copy;
  }
}

joinMembers(GroupageSet.prototype, operations);
