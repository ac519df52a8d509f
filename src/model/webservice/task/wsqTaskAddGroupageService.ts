/*
 * Sends device-made tasks to the order service and saves the ids that the answer gives them. Ids
 * are resolved through this.read only when the request is sent, so it can wait while earlier
 * requests deliver them. For a request that has to be broken up, getParts divides the tasks, and
 * separateHopeless sets apart those below a refused task. Both build the new requests with
 * withTasks, which keeps the interface and the other fields.
 */
import type { DateTime } from '../../../core/date';
import { Container } from '../../../core/dependencyInjection';
import type { ComObject } from '../../data/comObject';
import type { ProcessingOptions } from '../processingOptions';
import type { HostElement, HostTasks } from '../requests/newTasks';
import type { ProcessingToSend } from '../requests/tourContext';
import { WebService } from '../webservice';
import { type AddingParameters, AddingTask } from './addingTask';
import { changeElements, elementsOf, isRefused, withHostIds } from './hostIds';
import { divideNewTasks, listNewIds, pickNewTasks, withDescendants } from './newTaskParts';
import { chooseInterface } from './serverProcessing';
import { type Task, TaskType } from './wsqTask';

/** Adds tours, stops, consignments and packages that were made on the device. */
export class AddGroupageServiceTask extends AddingTask {
  constructor(parameters: AddingParameters, uniqueRequestId?: string) {
    super(TaskType.AddGroupageService, parameters, uniqueRequestId);
  }

  static create(
    processings: readonly ProcessingToSend[],
    comObj: ComObject | null,
    user: string,
    time: DateTime,
    options?: ProcessingOptions | null,
  ): AddGroupageServiceTask {
    const chosen = chooseInterface(options);
    const { params } = Container.get(WebService)._genAddGroupageServiceData(
      processings,
      comObj,
      user,
      time.toISOString(),
      undefined,
      chosen,
    );
    return new AddGroupageServiceTask({ webserviceInterface: chosen.interface ?? 'OrderData', params });
  }

  async execute(): Promise<void> {
    const { webserviceInterface, params } = this.parameters;
    const { GroupageService, ...others } = params.Reqdata;
    const { Response } = await this.send(
      this.groupageWs.getOrderServiceInterface(webserviceInterface, true).AddGroupageService,
      {
        ...params,
        Reqdata: { ...others, GroupageService: changeElements(GroupageService, withHostIds(this.read)) },
      },
    );
    // Later requests that refer to these tasks need the saved ids, so this must finish before the
    // task counts as done.
    await this.saveIdsFromAnswer(Response);
  }

  protected get newTasks(): HostTasks {
    return this.parameters.params.Reqdata.GroupageService;
  }

  override getParts(): Task[] {
    // The second argument of map keeps "this" bound inside withTasks, which would otherwise lose
    // it.
    return divideNewTasks(this.newTasks).map(this.withTasks, this);
  }

  /** Separates the tasks that would be added to a task that the back-end has refused. */
  override separateHopeless(): ReturnType<Task['separateHopeless']> {
    const { newTasks } = this;
    const newIds = listNewIds(newTasks);
    // Only elements that already have a TaskId are starting points here. A refused MappingId
    // without a TaskId is not counted.
    const refused = elementsOf<HostElement>(newTasks)
      .filter(({ MappingId, TaskId }) => TaskId && isRefused(MappingId, this.read))
      .map(({ MappingId }) => MappingId);
    const below = withDescendants(newTasks, refused);
    // Puts each new id into exactly one of two lists and keeps the order. With the new ids a, b
    // and c, and only b in below, hopeless is [b] and others is [a, c].
    const [hopeless, others] = [true, false].map((isBelow) =>
      newIds.filter((id) => below.has(id) === isBelow),
    );
    if (hopeless.length === 0) return undefined;
    const pick = (ids: string[]) => this.withTasks(pickNewTasks(newTasks, new Set(ids)));
    // If all new tasks are hopeless, the rest is empty, so no request without new tasks is
    // created.
    return { rest: others.length > 0 ? [pick(others)] : [], hopeless: pick(hopeless) };
  }

  /**
   * Copies the outer objects, so the parameters of this task stay unchanged. The request id of
   * this task is not passed on.
   */
  private withTasks(GroupageService: HostTasks): Task {
    const { params, webserviceInterface } = this.parameters;
    const Reqdata = { ...params.Reqdata, GroupageService };
    return new AddGroupageServiceTask({ webserviceInterface, params: { ...params, Reqdata } });
  }
}
