import { Container, Inject } from '../../../core/dependencyInjection';
import type { HostRecord } from '../../../core/objectSerializer';
import { QueueValues } from '../../sending/queueValues';
import { api } from '../api';
import type { Activity } from '../requests/activityRequest';
import { WebService } from '../webservice';
import { hostRefId, hostTaskId } from './hostIds';
import { createReportTaskClass, TaskType } from './wsqTask';

interface HostActivity {
  AddInfo: { ProcessElementList?: HostRecord[]; TransactionElementList?: HostRecord[] };
}

/** Reports activities of the driver. */
export class SetActivityStatusTask extends createReportTaskClass(
  TaskType.SetActivityStatus,
  api.Activities.SetActivityStatus,
  'Activities',
) {
  @Inject(() => QueueValues) private readonly values!: QueueValues;

  static create(activity: Activity): SetActivityStatusTask {
    return new SetActivityStatusTask({
      params: Container.get(WebService)._genSetActivityStatusData(activity),
    });
  }

  override async execute(): Promise<void> {
    const activities: HostActivity[] = this.parameters.params.Reqdata.Activities;
    const Activities = activities.map(({ AddInfo, ...activity }) => ({
      ...activity,
      AddInfo: {
        ...AddInfo,
        ProcessElementList: AddInfo.ProcessElementList?.map(this.withHostIds, this),
        TransactionElementList: AddInfo.TransactionElementList?.map(this.withHostIds, this),
      },
    }));
    await this.send(api.Activities.SetActivityStatus, { ...this.parameters.params, Reqdata: { Activities } });
  }

  /** Replaces the ids of a task made on the device by those of the back-end, as soon as these are known. */
  private withHostIds({ _TaskRefId, ...task }: HostRecord): HostRecord {
    if (!_TaskRefId) return task;
    const read = (name: string) => this.values.getData(name);
    return { RefId: hostRefId(_TaskRefId, task.RefId, read), TaskId: hostTaskId(_TaskRefId, read) };
  }
}
