/*
 * Closes or cancels processings at the back-end and then forgets their identifiers on the device.
 * The factory prepares one entry for each tour, or a single entry for everything with order
 * management, and leaves the identifiers empty. execute looks them up and takes one of two paths,
 * closeAll or closeTours, which both send through end. Identifiers are forgotten only after
 * sending, so an error on the way leaves them in place.
 */
import { Container } from '../../../core/dependencyInjection';
import { isTruthy, keep } from '../../../core/fields';
import { evaluateSetting } from '../../../core/settingsExpression';
import { MdSettings } from '../../../masterData/mdSettings';
import type { Process } from '../../data/task/process';
import type { ProcessingOptions } from '../processingOptions';
import { hostTaskId } from './hostIds';
import { chooseProcessingInterface, type ProcessingParameters, ProcessingTask } from './processingTask';
import { IDENTIFIER_KEY, identifierKeyOfTour, ORDER_MANAGEMENT, type TourIds } from './serverProcessing';
import { type StoredRequest, TaskType } from './wsqTask';

interface Parameters extends ProcessingParameters {
  params: StoredRequest;
  isCancelCall: boolean;
  forceCancellation: boolean;
}

/** A tour whose processing the request closes or cancels. */
interface LogOffParameter {
  FollowUpStatus: Record<'ProcessTaskIds' | 'TransactionTaskIds' | 'JobTaskIds', string[]>;
  ProcessingType: string;
  /**
   * Empty in the stored request and filled in when the task runs.
   */
  UniqueIdentifier: unknown;
  /** Ids of the tour on the device. They are not sent. */
  _RefId?: string;
  _TaskRefId?: string;
}

const tourOf = ({ _RefId, _TaskRefId }: LogOffParameter): TourIds => ({
  refId: _RefId,
  taskRefId: _TaskRefId,
});

/**
 * Returns a function that selects the stops and consignments to close with their tour. If the setting is invalid, it
 * selects all.
 */
function compileRule(checkpoint: string): (item: unknown) => unknown {
  const setting = `processingProcess.${checkpoint}.taskIdRuleForCloseProcessing`;
  const rule = Container.get(MdSettings).getSettings<string | undefined>(setting);
  // A missing or empty rule selects everything without an evaluation.
  if (!rule) return () => true;
  const reader = {
    tags: 'communication',
    module: 'model/webservice/task/wsqTaskCloseProcessing',
    functionName: 'create',
    setting,
  };
  // The rule runs inside create, before the task exists, so self is the class and not an instance.
  // The final argument is the result for an invalid rule.
  return (item) => evaluateSetting(rule, { self: CloseProcessingTask, item }, reader, true);
}

/** Closes or cancels a processing at the back-end. Returns the status of the answer, such as "OK". */
export class CloseProcessingTask extends ProcessingTask<string, Parameters> {
  constructor(parameters: Parameters, uniqueRequestId?: string) {
    super(TaskType.CloseProcessing, parameters, uniqueRequestId);
  }

  static create(
    processes: readonly Process[] = [],
    checkpoint = 'GROUPAGE_SERVICE_LOAD',
    options?: ProcessingOptions | null,
    isCancelCall = false,
    forceCancellation = false,
  ): CloseProcessingTask {
    const chosen = chooseProcessingInterface(options);
    const accepts = compileRule(checkpoint);
    const idsOf = (tasks: readonly { taskRefId: string }[]) =>
      tasks.filter(accepts).map((task) => task.taskRefId);
    // The tour's own id is added without asking the rule. Consignments are listed only for a
    // cancellation, and also for stops that the rule leaves out. If it rejects stop B but accepts
    // stop A and the consignments 1 of A and 2 of B, a cancellation lists the stop A and the
    // consignments 1 and 2, while closing lists just the stop A.
    const ofTour = (tour: Process): LogOffParameter => ({
      FollowUpStatus: {
        ProcessTaskIds: [tour.taskRefId],
        TransactionTaskIds: idsOf(tour.transaction()),
        JobTaskIds: ([] as string[]).concat(
          ...tour.transaction().map((stop) => (isCancelCall ? idsOf(stop.job()) : [])),
        ),
      },
      ProcessingType: checkpoint,
      UniqueIdentifier: '',
      _RefId: tour.refId,
      _TaskRefId: tour.taskRefId,
    });
    // ForceCancellation is false only for a cancellation that is not forced. Closing sends true,
    // whatever forceCancellation says.
    const ofAll = { UniqueIdentifier: '', ForceCancellation: !isCancelCall || forceCancellation };
    const isForAll = chosen.webserviceInterface === ORDER_MANAGEMENT;
    // With order management the given processes are ignored, because the single entry covers all
    // tours.
    const Reqdata = {
      LogOffParameter: isForAll ? [ofAll] : processes.map(ofTour),
      ...keep(isTruthy, { DirectHostId: chosen.directHostId }),
    };
    const params = { Reqdata, RequestBasisData: {} };
    return new CloseProcessingTask({ ...chosen, isCancelCall, params, forceCancellation });
  }

  execute(): Promise<string> {
    return this.isOrderManagement ? this.closeAll() : this.closeTours();
  }

  override executeTrainingMode(): Promise<string> {
    const { LogOffParameter } = this.parameters.params.Reqdata;
    // Covers the key of each listed tour, whether or not its processing is open. The result is
    // left to the base class.
    this.forget(
      this.isOrderManagement
        ? [IDENTIFIER_KEY]
        : LogOffParameter.map((tour: LogOffParameter) => identifierKeyOfTour(tourOf(tour), this.read)),
    );
    return super.executeTrainingMode();
  }

  /**
   * With the interface "OrderManagementProcessing", the device has a single processing for all tours. This closes or
   * cancels it. A forced cancellation is sent even if the device knows of no open processing.
   */
  private async closeAll(): Promise<string> {
    const { isCancelCall, forceCancellation, params } = this.parameters;
    // Only a cancellation can be forced; when closing, forceCancellation does not matter here.
    const isForced = isCancelCall && forceCancellation;
    // A forced cancellation reads the stored value directly and continues even if it is empty.
    // Otherwise a missing open processing ends the task with the unopened result, and nothing is
    // sent.
    const UniqueIdentifier = isForced ? this.read(IDENTIFIER_KEY) : this.findOpen();
    if (!UniqueIdentifier && !isForced) return this.unopened;
    const [parameter] = params.Reqdata.LogOffParameter;
    // The identifier comes after the spread, so it replaces the empty one from the stored entry.
    const answer = await this.end([{ ...parameter, UniqueIdentifier }]);
    const name = isCancelCall ? 'CancelProcessingResults' : 'CloseProcessingResults';
    const [result] = this.listOf<{ ResponseStatus: string }>(answer, name);
    const status = result?.ResponseStatus;
    // An unforced cancellation that is not answered with "OK" keeps the identifier, so the
    // processing can still be addressed. Closing and forced cancellation forget it whatever the
    // status, even if the answer contains no result.
    if (!isCancelCall || isForced || status === 'OK') this.forget([IDENTIFIER_KEY]);
    return status;
  }

  private async closeTours(): Promise<string> {
    const names: string[] = [];
    const open: object[] = [];
    for (const tour of this.parameters.params.Reqdata.LogOffParameter as LogOffParameter[]) {
      // Taking the device's own ids out of the entry here is what keeps them out of the request.
      const { _RefId, _TaskRefId, FollowUpStatus, ...parameter } = tour;
      const UniqueIdentifier = this.findOpen(tourOf(tour));
      // A tour without an open processing is left out of the request, and its key is not forgotten
      // either.
      if (!UniqueIdentifier) continue;
      names.push(identifierKeyOfTour(tourOf(tour), this.read));
      // The stored lists hold ids of the device, which are translated only now, when earlier
      // requests may have delivered the back-end's ids.
      const toHost = (ids: string[]) => ids.map((id) => hostTaskId(id, this.read));
      open.push({
        ...parameter,
        UniqueIdentifier,
        FollowUpStatus: {
          ProcessTaskIds: toHost(FollowUpStatus.ProcessTaskIds),
          TransactionTaskIds: toHost(FollowUpStatus.TransactionTaskIds),
          JobTaskIds: toHost(FollowUpStatus.JobTaskIds),
        },
      });
    }
    // Must come before forget: if sending throws, the identifiers remain for another attempt.
    await this.end(open);
    this.forget(names);
    return 'OK';
  }

  /**
   * Replaces the stored entries with the given ones and keeps the other fields, such as
   * DirectHostId. An operation is named only for a cancellation; when closing, the choice is left
   * to ask.
   */
  private end(LogOffParameter: object[]) {
    const { params, isCancelCall } = this.parameters;
    return this.ask({ ...params.Reqdata, LogOffParameter }, isCancelCall ? 'CancelProcessing' : undefined);
  }
}
