/*
 * Sends device-made tasks and their statuses to the order service in one request. The stored
 * request keeps the ids as they were at creation; execute resolves them through this.read just
 * before sending and then saves the ids from the answer. If the request has to be broken up,
 * getParts turns the same parameters into two simpler requests, and separateHopeless uses that
 * split.
 */
import type { DateTime } from '../../../core/date';
import { Container } from '../../../core/dependencyInjection';
import type { HostRecord } from '../../../core/objectSerializer';
import type { ComObject } from '../../data/comObject';
import type { Registration } from '../../data/registrationRecord';
import type { ProcessingOptions } from '../processingOptions';
import type { HostElement, HostTasks } from '../requests/newTasks';
import type { ProcessingToSend } from '../requests/tourContext';
import { WebService } from '../webservice';
import { type AddingParameters, AddingTask } from './addingTask';
import { changeElements, elementsOf, isRefused, withHostIds } from './hostIds';
import { listNewIds } from './newTaskParts';
import { chooseInterface, resolveHostIds } from './serverProcessing';
import { type Task, TaskType } from './wsqTask';
import { AddGroupageServiceTask } from './wsqTaskAddGroupageService';
import { SetGroupageServiceStatusTask } from './wsqTaskSetGroupageServiceStatus';

/** Adds tasks that were made on the device, together with their statuses. */
export class AddAndSetGroupageServiceStatusTask extends AddingTask {
  constructor(parameters: AddingParameters, uniqueRequestId?: string) {
    super(TaskType.AddAndSetGroupageServiceStatus, parameters, uniqueRequestId);
  }

  static create(
    processings: readonly ProcessingToSend[],
    comObj: ComObject | null,
    user: string,
    time: DateTime,
    options: ProcessingOptions | null | undefined,
    registration: Registration,
  ): AddAndSetGroupageServiceStatusTask {
    // One choice both shapes the data and names the stored interface, so the two must come from
    // the same call.
    const chosen = chooseInterface(options);
    const params = Container.get(WebService)._genAddAndSetGroupageServiceStatusData(
      processings,
      comObj,
      user,
      time.toISOString(),
      registration,
      chosen,
    );
    return new AddAndSetGroupageServiceStatusTask({
      webserviceInterface: chosen.interface ?? 'OrderData',
      params,
    });
  }

  async execute(): Promise<void> {
    const { webserviceInterface, params } = this.parameters;
    // Only these two lists need their ids resolved. The other fields of Reqdata are passed on
    // unchanged.
    const { AddGroupageService, SetGroupageServiceStatus, ...others } = params.Reqdata;
    const { Response } = await this.send(
      this.groupageWs.getOrderServiceInterface(webserviceInterface, true).AddAndSetGroupageServiceStatus,
      {
        ...params,
        Reqdata: {
          ...others,
          AddGroupageService: changeElements(AddGroupageService, withHostIds(this.read)),
          SetGroupageServiceStatus: SetGroupageServiceStatus.map((statuses: object) => {
            // Only the identifier and the lists go into the request; anything else that
            // resolveHostIds returns stays out.
            const { lists, UniqueIdentifier } = resolveHostIds(statuses, this.read);
            return { UniqueIdentifier, ...lists };
          }),
        },
      },
    );
    // Must follow the send, because the ids come from the answer. If sending throws, nothing is
    // saved.
    await this.saveIdsFromAnswer(Response);
  }

  protected get newTasks(): HostTasks {
    return this.parameters.params.Reqdata.AddGroupageService;
  }

  /** Returns one request that adds the new tasks, and one with their statuses, which uses the ids on the device. */
  override getParts(): Task[] {
    const { webserviceInterface, params } = this.parameters;
    const { AddGroupageService, SetGroupageServiceStatus, ...others } = params.Reqdata;
    // Maps each MappingId to the TaskId of the same element. The value is undefined for an element
    // that has no TaskId yet.
    const knownIds = new Map(
      elementsOf<HostElement>(AddGroupageService).map(({ MappingId, TaskId }) => [MappingId, TaskId]),
    );
    // In the separate status request, tasks are named by TaskId instead of MappingId. If the
    // element with MappingId "m1" has the TaskId "t7", its status gets "t7"; if it has none, the
    // status gets "m1". Elements without a MappingId stay as they are.
    const withTaskId = ({ MappingId, ...element }: HostElement): HostRecord =>
      MappingId ? { ...element, TaskId: knownIds.get(MappingId) ?? MappingId } : element;
    const entries = SetGroupageServiceStatus.map((statuses: HostRecord) => ({
      GroupageService: changeElements(statuses, withTaskId),
    }));
    // "OrderData" takes the entries as a plain list, and other interfaces get them wrapped in
    // StatusData. A missing interface counts as "OrderData".
    const isList = (webserviceInterface ?? 'OrderData') === 'OrderData';
    // The request that adds the tasks comes first, because the statuses refer to those tasks.
    return [
      new AddGroupageServiceTask({
        webserviceInterface,
        params: { Reqdata: { ...others, GroupageService: AddGroupageService } },
      }),
      new SetGroupageServiceStatusTask({
        webserviceInterface,
        params: { Reqdata: isList ? entries : { StatusData: entries } },
      }),
    ];
  }

  override separateHopeless(): ReturnType<Task['separateHopeless']> {
    // If one of its new tasks is marked as refused, this request was given up before. It is only still stored because
    // the device was full. It may have arrived, so it is not divided.
    if (listNewIds(this.newTasks).some((id) => isRefused(id, this.read))) return undefined;
    const rest = this.getParts();
    // The parts are only probed here: their own results are discarded, and both go whole into the
    // rest. If neither has anything to separate, the request stays undivided.
    return rest.some((part) => part.separateHopeless()) ? { rest } : undefined;
  }
}
