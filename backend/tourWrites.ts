/*
 * Handles requests that change tours, report statuses or manage processings, under the names of
 * four services. The operations unpack the request data, the id of the request and the number of
 * the device, and pass them to a function from one table keyed by method. These functions keep no
 * state: they leave that to Reports. OpenProcessing registers a processing there, later requests
 * have its identifier checked, and closing or cancelling sets it to null.
 */
import type { Operation } from './operation';
import type { HostStatuses, Reports } from './reports';

// biome-ignore lint/suspicious/noExplicitAny: each method has parameters of its own
type Asked = any;
type TourWrite = (
  asked: Asked,
  reports: Reports,
  requestId: string,
  device: string,
) => object | Promise<object>;

interface StatusEntry {
  GroupageService: HostStatuses;
  UniqueIdentifier?: string;
}

interface Processing {
  UniqueIdentifier: string;
}

/**
 * The return value of checkProcessing is not used, so only an exception from it keeps a request
 * from being answered with "OK".
 */
const results = (name: string, processings: Processing[], reports: Reports) => {
  for (const { UniqueIdentifier } of processings) reports.checkProcessing(UniqueIdentifier);
  return {
    Response: {
      [name]: processings.map(({ UniqueIdentifier }) => ({
        UniqueIdentifier,
        ResponseStatus: 'OK',
        Result: true,
      })),
    },
  };
};

/**
 * All identifiers are checked before the first processing is ended, so if a check throws, none has
 * been ended. Calling results after the loop would check processings that are already set to null.
 */
const end =
  (name: string): TourWrite =>
  ({ LogOffParameter }, reports) => {
    const answer = results(name, LogOffParameter, reports);
    for (const { UniqueIdentifier } of LogOffParameter) reports.setProcessing(UniqueIdentifier, null);
    return answer;
  };

/** The operations by method. Several services offer the same methods. */
const writes: Record<string, TourWrite> = {
  AddGroupageService: async ({ GroupageService }, reports) => ({
    Response: { GroupageService: await reports.take(GroupageService) },
  }),
  AddAndSetGroupageServiceStatus: async (
    { AddGroupageService, SetGroupageServiceStatus },
    reports,
    _requestId,
    device,
  ) => {
    // Runs before take, so an exception here means that neither tours nor statuses are handed
    // over. The identifier is optional, and entries without one skip the check.
    for (const { UniqueIdentifier } of SetGroupageServiceStatus as StatusEntry[])
      if (UniqueIdentifier) reports.checkProcessing(UniqueIdentifier);
    return {
      Response: { GroupageService: await reports.take(AddGroupageService, SetGroupageServiceStatus, device) },
    };
  },
  /** Stores a list of statuses. Some services receive the list itself, others a record that contains the list. */
  SetGroupageServiceStatusList: async (asked, reports, _requestId, device) => {
    const entries: StatusEntry[] = Array.isArray(asked) ? asked : asked.StatusData;
    for (const { UniqueIdentifier } of entries)
      if (UniqueIdentifier) reports.checkProcessing(UniqueIdentifier);
    // All entries go into a single call, with null in place of new tours.
    await reports.take(
      null,
      entries.map(({ GroupageService }) => GroupageService),
      device,
    );
    return {};
  },
  /** Opens a processing for each tour, or one for everything that the device works on. */
  OpenProcessing: ({ LogOnParameter }, reports, requestId) => {
    const refIds: (string | undefined)[] = LogOnParameter.map((asked: Asked) => asked.ProcessRefId);
    reports.check(
      'RefId',
      refIds.filter((id) => id !== undefined),
    );
    return {
      Response: {
        Processings: refIds.map((refId = '') => {
          // For the tour 4711 and the request R1, this gives "OPEN-4711-R1", and without a tour
          // "OPEN--R1". The id of the request keeps processings apart that different requests open
          // for the same tour.
          const UniqueIdentifier = `OPEN-${refId}-${requestId}`;
          reports.setProcessing(UniqueIdentifier, refId);
          return { Processing: { UniqueIdentifier, ProcessRefIdLabel: refId } };
        }),
      },
    };
  },
  CloseProcessing: end('CloseProcessingResults'),
  CancelProcessing: end('CancelProcessingResults'),
  // Only checks the identifiers. Unlike the two methods above, it does not set the processing to
  // null.
  FinalizeProcessing: ({ FinalizeParameter }, reports) =>
    results('FinalizeResults', FinalizeParameter, reports),
  IsFinalizeProcessingAllowed: ({ FinalizeParameter }, reports) =>
    results('FinalizeResults', FinalizeParameter, reports),
  IsSetGroupageServiceStatusAllowed: ({ SetGroupageServiceStatusParameter }, reports) =>
    results('SetGroupageServiceStatusResults', SetGroupageServiceStatusParameter, reports),
  CancelGroupageServiceStatus: ({ UniqueIdentifier, TaskIds = {} }, reports) => {
    reports.checkProcessing(UniqueIdentifier);
    // Joins the lists under all keys of TaskIds, so that one call checks every id.
    reports.check('TaskId', Object.values<string[]>(TaskIds).flat());
    return {};
  },
  RerouteProcess: ({ TaskIds = [] }, reports) => {
    reports.check('TaskId', TaskIds);
    return { Response: { ProcessList: TaskIds.map((TaskId: string) => ({ TaskId })) } };
  },
};

/**
 * Each of the 11 methods is offered under all four names, which makes 44 operations.
 */
const services = [
  'OrderData',
  'GroupageServiceProcessing',
  'GroupageServiceDirectHost',
  'OrderManagementProcessing',
];

/** Operations that change tours or report on them. */
export const tourWrites: Record<string, Operation> = Object.fromEntries(
  services.flatMap((service) =>
    Object.entries(writes).map(([method, write]): [string, Operation] => [
      `${service}/json/${method}`,
      ({ parameters }, { reports }) =>
        write(
          parameters.Reqdata,
          reports,
          parameters.RequestBasisData?.UniqueRequestId,
          parameters.RequestBasisData?.Device?.UniqueNo,
        ),
    ]),
  ),
);
