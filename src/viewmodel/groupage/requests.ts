import { ignoreError } from '../../core/ignoreError';
import { elapsedTime } from '../../core/time';
import type { GroupageSet } from '../../model/data/groupage/groupageSet';
import { taskLevels } from '../../model/data/taskLevel';
import type { Model } from '../../model/model';
import type { GroupageVm } from '../groupageVm';

// biome-ignore lint/suspicious/noExplicitAny: the operations have different parameters, and all return tours
type Request = (...values: any[]) => Promise<GroupageSet>;
type Requests = Readonly<Record<string, keyof Model>>;

/** An operation with the same parameters as `Operation`, which resolves to the number of tasks. */
type Counted<Operation> = Operation extends (...values: infer Values) => unknown
  ? (...values: Values) => Promise<number>
  : never;

/** Creates operations that replace the module's data with the answer to a request of the model, even if it is empty. */
function createDataRequests<const Table extends Requests>(table: Table) {
  const operations: Record<string, Counted<Request>> = {};
  for (const [name, operation] of Object.entries(table))
    operations[name] = async function (this: GroupageVm, ...values) {
      this._forgetReads();
      return this.setData(await (this.model[operation] as Request)(...values));
    };
  return operations as { [Name in keyof Table]: Counted<Model[Table[Name]]> };
}

/** Requests tours for the module from the back-end. They are also stored, unless a parameter prevents that. */
export const requests = {
  ...createDataRequests({
    requestData: 'requestGroupageServerData',
    requestInventoryByConsigneeShipmentNo: 'requestInventoryByConsigneeShipmentNo',
    requestInventoryListByComObjects: 'requestInventoryListByComObjects',
    requestProcessesForPreloading: 'requestProcessesForPreloading',
  }),

  async requestCheckpointData(
    ...values: Parameters<Model['requestCheckpointGroupageServerData']>
  ): Promise<number> {
    this._forgetReads();
    return this.setData(
      await this._requestTimed(() => this.model.requestCheckpointGroupageServerData(...values)),
    );
  },

  /**
   * @param append adds the answer to the module's data
   * @param answerOnly does not change the module's data
   */
  async requestDataByRefIdLabelsAndState(
    sync: boolean,
    level: string,
    completeLevel: string,
    refIdLabels: string | string[],
    checkpoint: string,
    append = false,
    options?: Parameters<Model['requestDataByRefIdLabelsAndState']>[5],
    preload?: boolean,
    requestArgument?: boolean,
    answerOnly = false,
  ): Promise<GroupageSet> {
    if (!append) this._forgetReads();
    const answer = await this._requestTimed(() =>
      this.model.requestDataByRefIdLabelsAndState(
        sync,
        level,
        completeLevel,
        refIdLabels,
        checkpoint,
        options,
        preload,
        requestArgument,
      ),
    );
    if (!answerOnly) this._applyAnswer(answer, append);
    return answer;
  },

  async requestDataByRefId(
    sync: boolean,
    level: string,
    refId: string,
    checkpoint: string,
    append = false,
    options?: Parameters<Model['requestDataByRefId']>[4],
  ): Promise<number> {
    if (!append) this._forgetReads();
    const answer = await this._requestTimed(() =>
      this.model.requestDataByRefId(sync, level, refId, checkpoint, options),
    );
    return this._applyAnswer(answer, append);
  },

  async requestDataByUnitRefIdLabelAndComObj(
    sync: boolean,
    unitRefIdLabel: string,
    checkpoint: string,
    append = false,
    options?: Parameters<Model['requestDataByUnitRefIdLabelAndComObj']>[3],
  ): Promise<number> {
    if (!append) this._forgetReads();
    const answer = await this.model.requestDataByUnitRefIdLabelAndComObj(
      sync,
      unitRefIdLabel,
      checkpoint,
      options,
    );
    return this._applyAnswer(answer, append);
  },

  /**
   * @param online does not store the answer
   * @param merge with `online`: adds the tours, stops and consignments of the answer to the module's data, but not the
   *   packages
   */
  async requestInventoryByRefIdLabel(
    sync: boolean,
    refIdLabel: string | string[],
    online = false,
    merge = false,
  ): Promise<number> {
    this._forgetReads();
    const answer = await this.model.requestInventoryByRefIdLabel(sync, refIdLabel, online);
    if (!online || !merge) return this.setData(answer);
    const set = this.data.peek();
    answer.forEachItem(
      (task, level) => {
        set.addItem(task, true);
        for (const relation of task.parentRelation ?? []) set.addRel(relation, null, level, true);
      },
      ['pro', 'tra', 'job'],
    );
    set.finalizeInsert();
    return answer.getItemCount();
  },

  /** Calls the model, which expects the status before the label. */
  completeRetourOrder(
    sync: boolean,
    processLabel: string,
    statusValue: string,
    comObj?: Parameters<Model['completeRetourOrder']>[3],
  ): Promise<GroupageSet> {
    return this.model.completeRetourOrder(sync, statusValue, processLabel, comObj);
  },

  /** Updates the stored tours. Modules that follow updates get the changes from there. */
  async requestDataUpdate(sync: boolean): Promise<number> {
    return (await this.model.requestGroupageServerDataUpdate(sync)).getItemCount();
  },

  /**
   * Adds an answer to the module's data, or replaces them. An empty answer changes nothing. Returns the number of its
   * tasks.
   */
  _applyAnswer(answer: GroupageSet, append: boolean): number {
    const stops = answer.tra().getIds() as string[];
    if (append && stops.length > 0) this._appendData(['tra', stops, taskLevels]);
    else if (answer.getItemCount() > 0) {
      this._forgetReads();
      this.setData(answer);
    }
    return answer.getItemCount();
  },

  /**
   * Sends a request for tours and stores the time when it was sent. The next request asks for all changes since then,
   * including those that are made before this one is answered.
   */
  async _requestTimed(request: () => Promise<GroupageSet>): Promise<GroupageSet> {
    const askedAt = elapsedTime();
    const answer = await request();
    const time = this.model.getBackendTime(askedAt).toISOString();
    this.model.savePersistantData('lastRequestTimeTour', time).catch(ignoreError);
    return answer;
  },
} satisfies ThisType<GroupageVm>;
