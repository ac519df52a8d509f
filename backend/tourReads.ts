/*
 * Answers the read requests of several host services from the tours that the dispatcher holds. The
 * operations of these services unpack the request, look up the addressee for which the device is
 * registered, and hand both to a read from a table keyed by method. Many reads build a condition
 * from small filters on addressee, state or label, pass it to dispatcher.find and wrap the result
 * with answer. Requests for the tours of a device go through dispatcher.updateFor instead, and
 * order management numbers the tasks of that update before it is returned. Estimated arrivals and
 * calculated stop lists have operations of their own, which look up the stops by the RefId of the
 * tour.
 */
import type { Dispatcher, HostUpdate, Search } from './dispatcher';
import { type HostTask, type HostTours, hostLists, hostTours, idsOf } from './hostTours';
import type { Operation } from './operation';
import type { Addressee } from './planChanges';
import { dayTour } from './tours';

/**
 * A request can carry these two fields in a State record or directly beside its other parameters,
 * so the reads look in both places.
 */
interface StateFilter {
  Bitmask?: number;
  Value?: number;
}

// biome-ignore lint/suspicious/noExplicitAny: each method has parameters of its own
type TourRead = (asked: any, dispatcher: Dispatcher, ofDevice?: Addressee, device?: string) => object;

/**
 * Returns a filter for the tours of an addressee. Branch and tour number are only compared if the addressee has them.
 */
const isFor =
  (addressee?: Addressee | null) =>
  ({ ComObj }: HostTask): boolean =>
    (!addressee?.Branch || addressee.Branch === ComObj?.Branch) &&
    (!addressee?.Tour || addressee.Tour === ComObj?.Tour);

/**
 * Compares only the bits of State that Bitmask selects. With Bitmask 6 and Value 2, State 3 passes
 * (3 & 6 is 2), but State 7 does not (7 & 6 is 6). Without a filter both numbers are 0, so every
 * task passes.
 */
const hasState =
  ({ Bitmask = 0, Value = 0 }: StateFilter = {}) =>
  ({ State }: HostTask): boolean =>
    (State & Bitmask) === Value;

/**
 * Compares whole labels, and an empty list matches no task.
 */
const hasLabel =
  (labels: readonly string[]) =>
  ({ Status }: HostTask): boolean =>
    labels.includes(Status.AddInfoHost.RefIdLabel);

/**
 * The conditions run in the given order and stop at the first one that fails.
 */
const both =
  (...conditions: Search['isWanted'][]): Search['isWanted'] =>
  (task) =>
    conditions.every((condition) => condition(task));

const answer = (GroupageService: object) => ({ Response: { GroupageService } });

const findFor: TourRead = (asked, dispatcher) =>
  answer(
    dispatcher.find({
      level: 'PROCESS',
      isWanted: both(isFor(asked.ComObj), hasState(asked.State ?? asked)),
      day: asked.PlanningDate,
    }),
  );

/**
 * Without a State record, Bitmask and Value are taken from asked, which holds whatever the
 * destructuring left over. Unlike findFor, this passes no day to the search.
 */
const findLabels: TourRead = ({ Level, CompleteLevel, RefIdLabels, State, ...asked }, dispatcher) =>
  answer(
    dispatcher.find({
      level: Level,
      completeLevel: CompleteLevel,
      isWanted: both(hasLabel(RefIdLabels), hasState(State ?? asked)),
    }),
  );

/**
 * Chooses the addressees in three steps: those named in the logon, else the ComObj of the request,
 * else the registration of the device. A task is listed if it fits at least one of them.
 */
const listProcesses: TourRead = (asked, dispatcher, ofDevice) => {
  const named: Addressee[] = asked.LogOnParameter?.ComObjs ?? [];
  // The list keeps one entry even if that entry is undefined: isFor(undefined) accepts every task,
  // whereas some() on an empty list would reject every task.
  const addressees = named.length ? named : [asked.ComObj ?? ofDevice];
  const { ProcessElementList } = dispatcher.planFor(asked.PlanningDate);
  return {
    Response: {
      ProcessList: ProcessElementList.filter((task) =>
        addressees.some((addressee) => isFor(addressee)(task)),
      ),
    },
  };
};

/**
 * The default lets a request leave out the ids of a level, which then gets an empty list.
 */
const groupIds = (ids: string[] = []) =>
  ids.map((id) => ({ TaskId: id, TaskGroupId: idsOf(id).TaskGroupId }));

/** The operations by method. Several services offer the same methods. */
const reads: Record<string, TourRead> = {
  // Takes the addressee from the registration of the device, whereas findFor takes it from the
  // request.
  GetGroupageServiceForDevice: ({ PlanningDate, DataPreload }, dispatcher, ofDevice, device = '') => ({
    Response: dispatcher.updateFor(device, isFor(ofDevice), DataPreload, PlanningDate),
  }),
  GetGroupageServiceForComObj: findFor,
  GetGroupageServiceForComObjByState: findFor,
  GetGroupageServiceByRefIdLabels: findLabels,
  GetGroupageServiceByRefIdLabelsAndState: findLabels,
  // Compares the RefId of the task itself, whereas the searches by label look into
  // Status.AddInfoHost.
  GetGroupageServiceByRefId: ({ Level, RefId, Checkpoint }, dispatcher) =>
    answer(
      dispatcher.find({ level: Level, isWanted: (task) => task.RefId === RefId, checkpoint: Checkpoint }),
    ),
  // A null State becomes an empty filter here, because the default in hasState only replaces
  // undefined.
  GetGroupageServiceByUnitIds: ({ Ids, State }, dispatcher) =>
    answer(dispatcher.find({ level: 'UNIT', isWanted: both(hasLabel(Ids), hasState(State ?? {})) })),
  GetGroupageService: ({ SearchFilter, OutputFilter }, dispatcher) =>
    answer(
      dispatcher.find({
        level: SearchFilter.Level,
        completeLevel: OutputFilter.CompleteDataLevel,
        isWanted: both(hasLabel(SearchFilter.Values), hasState(SearchFilter.StateFilter)),
      }),
    ),
  GetCompleteProcessForUnitRefIdLabelAndComObj: ({ RefIdLabel }, dispatcher) =>
    answer(dispatcher.find({ level: 'UNIT', completeLevel: 'PROCESS', isWanted: hasLabel([RefIdLabel]) })),
  GetInventoryByConsigneeShipmentNo: ({ ConsigneeShipmentNos }, dispatcher) =>
    answer(dispatcher.find({ level: 'JOB', isWanted: hasLabel(ConsigneeShipmentNos) })),
  GetInventoryByRefIdLabel: ({ RefIdLabels }, dispatcher) =>
    answer(dispatcher.find({ level: 'UNIT', isWanted: hasLabel(RefIdLabels) })),
  GetInventoryByComObjects: ({ ComObjects: [addressee] }, dispatcher) =>
    answer(dispatcher.find({ level: 'PROCESS', isWanted: isFor(addressee) })),
  /** Returns a tour without stops, because templates have none. */
  FillAndGenerateTemplateRepOrder: ({ RepOrderData: { Id } }) =>
    answer(hostTours([{ ...dayTour, id: `T${Id}`, no: String(Id), stops: [] }], new Date())),
  GetGates: () => ({ Response: { Gates: [{ Name: 'Tor 1', No: '1' }] } }),
  GetAvailableProcessesForPreloading: listProcesses,
  GetAvailableProcessesForComObj: listProcesses,
  GetAvailableProcessesForPreload: listProcesses,
  GetTaskGroupIdsForTaskIds: ({ ProcessTaskIds, TransactionTaskIds, JobTaskIds, UnitsTaskIds }) => ({
    Response: {
      ProcessElements: groupIds(ProcessTaskIds),
      TransactionElements: groupIds(TransactionTaskIds),
      JobElements: groupIds(JobTaskIds),
      UnitElements: groupIds(UnitsTaskIds),
    },
  }),
  /** Returns the labels of all packages of a consignment. */
  GetUnitMasterElements: ({ MasterRefIdLabel }, dispatcher) => ({
    Response: {
      RefIdLabels: dispatcher
        .find({ level: 'JOB', isWanted: hasLabel([MasterRefIdLabel]) })
        .UnitElementList.map(({ Status }) => Status.AddInfoHost.RefIdLabel),
    },
  }),
};

/**
 * Adds a number to each new or deleted task and each status, as order management requires. Tasks that the device
 * already has get no number, because they are only included as parents.
 */
function addSyncIds(update: HostUpdate, isKnown: (task: HostTask) => boolean): HostUpdate {
  // One counter runs through all four parts of the update, so no number occurs twice in it. The
  // parts are numbered in the order of the properties below, and each call starts again at 1.
  let lastNumber = 0;
  // Works on a copy of the record and puts new lists into it, so the tours and tasks that the
  // dispatcher returned stay unchanged.
  const number = (tours: HostTours, mark: (task: HostTask, syncId: number) => HostTask): HostTours => {
    const marked = { ...tours };
    // The counter goes up before mark decides whether to use the number. If the first task is
    // known and the second is new, the second gets 2, and 1 is left out.
    for (const list of Object.values(hostLists))
      marked[list] = tours[list].map((task) => mark(task, ++lastNumber));
    return marked;
  };
  const markTask = (task: HostTask, OmSyncId: number) => ({ ...task, OmSyncId });
  return {
    GroupageService: number(update.GroupageService, (task, syncId) =>
      isKnown(task) ? task : markTask(task, syncId),
    ),
    GroupageServiceDelete: number(update.GroupageServiceDelete, markTask),
    GroupageServiceReroute: number(update.GroupageServiceReroute, markTask),
    GroupageServiceStatusSync: number(update.GroupageServiceStatusSync, (task, OmStatusSyncId) => ({
      ...task,
      Status: { ...task.Status, OmStatusSyncId } as HostTask['Status'],
    })),
  };
}

const orderManagement: Record<string, TourRead> = {
  ...reads,
  // Must stand after the spread of reads to replace the method of the same name. The tasks are
  // compared with what the device knows only after updateFor has run.
  GetGroupageServiceForDevice: ({ PlanningDate, DataPreload }, dispatcher, ofDevice, device = '') => {
    const update = dispatcher.updateFor(device, isFor(ofDevice), DataPreload, PlanningDate);
    return { Response: addSyncIds(update, ({ TaskId }) => dispatcher.answersOf(device).knows(TaskId)) };
  },
};

/**
 * Three services share one table, so a change in reads reaches all of them, and order management
 * too, except for the method that it replaces.
 */
const services = {
  OrderData: reads,
  GroupageServiceProcessing: reads,
  GroupageServiceDirectHost: reads,
  OrderManagementProcessing: orderManagement,
};

function stopsOf(dispatcher: Dispatcher, refId: string): HostTask[] {
  const isWanted = ({ RefId }: HostTask) => RefId === refId;
  return dispatcher.find({ level: 'PROCESS', isWanted }).TransactionElementList;
}

/** Operations that read tours. */
export const tourReads: Record<string, Operation> = {
  ...Object.fromEntries(
    Object.entries(services).flatMap(([service, methods]) =>
      Object.entries(methods).map(([method, read]): [string, Operation] => [
        `${service}/json/${method}`,
        ({ parameters }, { dispatcher, devices }) => {
          // A request can lack the device, and a device can lack a registration. The cast hides
          // that the addressee may then be undefined, which isFor treats as no restriction.
          const device = parameters.RequestBasisData?.Device?.UniqueNo;
          const addressee = devices.registrationOf(device)?.ComObj as Addressee;
          // Requests may use either spelling of the parameter.
          return read(parameters.Reqdata ?? parameters.ReqData, dispatcher, addressee, device);
        },
      ]),
    ),
  ),
  'ETA/json/FetchETAData': ({ parameters }, { dispatcher }) => ({
    Response: {
      ETAData: (parameters.Reqdata.ProRefIds as string[]).map((ProRefId) => ({
        ProRefId,
        TraETAData: stopsOf(dispatcher, ProRefId).map(({ RefId, Status }) => {
          const { PositionNr, EtaData } = Status.AddInfoHost;
          const { ArrivalTime, ArrivalTimeMin, ArrivalTimeMax, RecType } = EtaData.EstimatedArrival;
          // Only one estimate is read for each stop, so the first and the current ETA get the same
          // three times.
          return {
            TraRefId: RefId,
            CurrentPositionNo: PositionNr,
            ETA: ArrivalTime,
            ETAMin: ArrivalTimeMin,
            ETAMax: ArrivalTimeMax,
            FirstETA: ArrivalTime,
            FirstETAMin: ArrivalTimeMin,
            FirstETAMax: ArrivalTimeMax,
            ArrivalType: RecType,
          };
        }),
      })),
    },
  }),
  'RouteTourOptimization/json/FetchMultipleResultsOfTourCalculation': ({ parameters }, { dispatcher }) => ({
    Response: {
      ResultsOfTourCalculation: (parameters.ReqData.ProcessRefIds as string[]).map((ProcessRefId) => ({
        ProcessRefId,
        StopList: stopsOf(dispatcher, ProcessRefId).map(({ RefId }) => ({ TraRefId: RefId })),
      })),
    },
  }),
};
