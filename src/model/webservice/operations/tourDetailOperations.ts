import { listOf, type OneOrMore } from '../../../core/oneOrMore';
import { forLevels, type TaskLevel } from '../../data/taskLevel';
import { api } from '../api';
import { type HostTourArrivals, mapEtaData, type TourArrivals } from '../etaData';
import type { WebService } from '../webservice';

interface TaskGroup {
  taskRefId: string;
  taskGroupId: string;
}

/** The position of a stop in its tour, starting with 0. */
export interface StopPosition {
  traRefId: string;
  positionNo: number;
}

interface CalculatedTour {
  ProcessRefId: string;
  StopList: { TraRefId: string }[];
}

const groupLists: Record<TaskLevel, string> = {
  pro: 'ProcessElements',
  tra: 'TransactionElements',
  job: 'JobElements',
  uni: 'UnitElements',
};

/** Operations for details of single tours, such as expected arrivals. */
export const tourDetails = {
  async getTaskGroupIdForTaskId(
    ids: Partial<Record<TaskLevel, readonly string[]>>,
  ): Promise<Record<TaskLevel, TaskGroup[]>> {
    if (this._trainingMode) return forLevels(() => []);
    const Reqdata = {
      ProcessTaskIds: ids.pro,
      TransactionTaskIds: ids.tra,
      JobTaskIds: ids.job,
      UnitsTaskIds: ids.uni,
    };
    const { Response } = await this.client.request(api.OrderData.GetTaskGroupIdsForTaskIds, { Reqdata });
    return forLevels((level) => {
      const groups: { TaskId: string; TaskGroupId: string }[] = Response?.[groupLists[level]] ?? [];
      return groups.map(({ TaskId, TaskGroupId }) => ({ taskRefId: TaskId, taskGroupId: TaskGroupId }));
    });
  },

  /** Returns the labels of the packages on a pallet or in a container, by the label of the pallet or container. */
  async masterUnitElements(label: string): Promise<string[]> {
    if (this._trainingMode) return ['123456789101112131415'];
    const ReqData = { MasterRefIdLabel: label, Checkpoints: [] };
    const { Response } = await this.client.request(api.OrderData.GetUnitMasterElements, { ReqData });
    return Response?.RefIdLabels ?? [];
  },

  /** Returns when the vehicle is expected at the stops. */
  async getEtaData(proRefIds: OneOrMore<string>): Promise<TourArrivals[]> {
    const answer = this._trainingMode
      ? this.mdTrainingData.getEtaUpdate()?.data
      : await this.client.request(api.ETA.FetchETAData, { Reqdata: { ProRefIds: listOf(proRefIds) } });
    return this._mapEtaData(answer?.Response?.ETAData);
  },

  _mapEtaData(tours?: readonly HostTourArrivals[] | null): TourArrivals[] {
    return mapEtaData(tours ?? [], this._trainingMode);
  },

  /** Returns the stops of each tour in the order that the back-end proposes now. */
  async requestNewOrderingOfStops(proRefIds: OneOrMore<string>): Promise<Record<string, StopPosition[]>> {
    const positions: Record<string, StopPosition[]> = {};
    if (this._trainingMode) return positions;
    const ReqData = { ProcessRefIds: listOf(proRefIds), OrderingOfStopsType: 'CURRENT' };
    const operation = api.RouteTourOptimization.FetchMultipleResultsOfTourCalculation;
    const { Response } = await this.client.request(operation, { ReqData });
    const tours: CalculatedTour[] = Response?.ResultsOfTourCalculation ?? [];
    for (const { ProcessRefId, StopList } of tours)
      positions[ProcessRefId] = StopList.map(({ TraRefId }, positionNo) => ({
        traRefId: TraRefId,
        positionNo,
      }));
    return positions;
  },
} satisfies ThisType<WebService>;
