import { ignoreError } from '../../core/ignoreError';
import { elapsedTime } from '../../core/time';
import type { GroupageSet } from '../../model/data/groupage/groupageSet';
import { taskLevels } from '../../model/data/taskLevel';
import type { Model } from '../../model/model';
import type { GroupageVm } from '../groupageVm';

// biome-ignore lint/suspicious/noExplicitAny: the operations differ in everything but giving tours
type Request = (...values: any[]) => Promise<GroupageSet>;
type Requests = Readonly<Record<string, keyof Model>>;

/** The operation with the number of tasks for its answer. */
type Counted<Operation> = Operation extends (...values: infer Values) => unknown
  ? (...values: Values) => Promise<number>
  : never;

/** Operations of the model whose answer becomes the data of the module, whatever it holds. */
function installing<const Table extends Requests>(table: Table) {
  const operations: Record<string, Counted<Request>> = {};
  for (const [name, operation] of Object.entries(table))
    operations[name] = async function (this: GroupageVm, ...values) {
      this._forgetReads();
      return this.setData(await (this.model[operation] as Request)(...values));
    };
  return operations as { [Name in keyof Table]: Counted<Model[Table[Name]]> };
}

/** The module's tours come from the back-end. They are stored as well, unless a request says otherwise. */
export const requests = {
  ...installing({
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
   * @param append the module keeps the tours that it has
   * @param answerOnly the module's data stays as it is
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
    if (!answerOnly) this._takeAnswer(answer, append);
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
    return this._takeAnswer(answer, append);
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
    return this._takeAnswer(answer, append);
  },

  /** @param merge adds what is not stored to the tours of the module, without its packages */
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

  /** The model takes the status first. */
  completeRetourOrder(
    sync: boolean,
    processLabel: string,
    statusValue: string,
    comObj?: Parameters<Model['completeRetourOrder']>[3],
  ): Promise<GroupageSet> {
    return this.model.completeRetourOrder(sync, statusValue, processLabel, comObj);
  },

  /** What has changed comes into the stored tours, and from there to the modules that follow them. */
  async requestDataUpdate(sync: boolean): Promise<number> {
    return (await this.model.requestGroupageServerDataUpdate(sync)).getItemCount();
  },

  /** An empty answer leaves the module's data alone. Gives the number of tasks in it. */
  _takeAnswer(answer: GroupageSet, append: boolean): number {
    const stops = answer.tra().getIds() as string[];
    if (append && stops.length > 0) this._appendData(['tra', stops, taskLevels]);
    else if (answer.getItemCount() > 0) {
      this._forgetReads();
      this.setData(answer);
    }
    return answer.getItemCount();
  },

  /** The next request says since when it wants to know. What changes while this one is answered comes with it. */
  async _requestTimed(request: () => Promise<GroupageSet>): Promise<GroupageSet> {
    const askedAt = elapsedTime();
    const answer = await request();
    const time = this.model.getBackendTime(askedAt).toISOString();
    this.model.savePersistantData('lastRequestTimeTour', time).catch(ignoreError);
    return answer;
  },
} satisfies ThisType<GroupageVm>;
