import { Container, Inject } from '../../../core/dependencyInjection';
import type { WebServiceError } from '../../../core/errors';
import { Router } from '../../../core/router';
import type { Registration } from '../../data/registrationRecord';
import { isRefusal } from '../../sending/requestFailure';
import type { ProcessingOptions } from '../processingOptions';
import { type StatusEntry, type StatusReqdata, statusEntriesOf } from '../requests/taskStatuses';
import type { ProcessingToSend } from '../requests/tourContext';
import { WebService } from '../webservice';
import { chooseElements, divideLists, splitList } from './divideRequest';
import { elementLists, elementsOf, isRefused } from './hostIds';
import { HostIdTask } from './hostIdTask';
import { MAX_ELEMENTS } from './mergeRequests';
import {
  chooseInterface,
  findIdentifier,
  IDENTIFIER_KEY,
  ORDER_MANAGEMENT,
  resolveHostIds,
} from './serverProcessing';
import { type StoredRequest, type Task, TaskType } from './wsqTask';

interface Parameters {
  params: StoredRequest;
  webserviceInterface?: string;
}

/** Returns data of the same form with other entries. */
const withEntries = (reqdata: StatusReqdata, entries: StatusEntry[]): StatusReqdata =>
  Array.isArray(reqdata) ? entries : { ...reqdata, StatusData: entries };

const partnerOf = (reqdata: StatusReqdata) => (Array.isArray(reqdata) ? undefined : reqdata.DirectHostId);

/** Reports statuses of tours, stops, consignments and packages. */
export class SetGroupageServiceStatusTask extends HostIdTask<void, Parameters> {
  @Inject(() => Router) readonly router!: Router;
  override readonly merges = true;

  constructor(parameters: Parameters, uniqueRequestId?: string) {
    super(TaskType.SetGroupageServiceStatus, parameters, uniqueRequestId);
  }

  static create(
    processings: readonly ProcessingToSend[],
    options: ProcessingOptions | null | undefined,
    registration: Registration,
  ): SetGroupageServiceStatusTask {
    const chosen = chooseInterface(options);
    return new SetGroupageServiceStatusTask({
      webserviceInterface: chosen.interface ?? 'OrderData',
      params: Container.get(WebService)._genSetGroupageServiceStatusData(
        processings,
        null,
        registration,
        chosen,
      ),
    });
  }

  private get interface(): string {
    return this.parameters.webserviceInterface ?? 'OrderData';
  }

  async execute(): Promise<void> {
    const { params } = this.parameters;
    const findOne = this.interface === ORDER_MANAGEMENT ? () => this.read(IDENTIFIER_KEY) : findIdentifier;
    const entries = statusEntriesOf(params.Reqdata).map((entry) => {
      const { lists, UniqueIdentifier } = resolveHostIds(entry.GroupageService, this.read, findOne);
      return { UniqueIdentifier, ...entry, GroupageService: lists };
    });
    const service = this.groupageWs.getServiceInterface(this.interface, true);
    const request = { ...params, Reqdata: withEntries(params.Reqdata, entries) };
    try {
      await this.send(service.SetGroupageServiceStatusList, request);
    } catch (error) {
      if (!this.showRefusal(error)) throw error;
    }
  }

  override async executeTrainingMode(): Promise<void> {}

  override merge(next: Task): SetGroupageServiceStatusTask | undefined {
    const { interface: name, parameters } = next as SetGroupageServiceStatusTask;
    const [own, other]: StatusReqdata[] = [this.parameters.params.Reqdata, parameters.params.Reqdata];
    if (name !== this.interface || partnerOf(own) !== partnerOf(other)) return undefined;
    const entries = [...statusEntriesOf(own), ...statusEntriesOf(other)];
    const count = entries.reduce((sum, entry) => sum + elementsOf(entry.GroupageService).length, 0);
    if (count > MAX_ELEMENTS) return undefined;
    return new SetGroupageServiceStatusTask({
      webserviceInterface: name,
      params: { Reqdata: withEntries(own, entries) },
    });
  }

  override getParts(): Task[] {
    const entries = statusEntriesOf(this.parameters.params.Reqdata);
    const [{ GroupageService }] = entries;
    const parts =
      entries.length > 1
        ? splitList(entries)
        : divideLists(GroupageService, elementLists).map((lists) => [{ GroupageService: lists }]);
    return parts.map(this.withEntries, this);
  }

  override separateHopeless(): ReturnType<Task['separateHopeless']> {
    const isHopeless = ({ TaskId }: { TaskId?: string }) => isRefused(TaskId, this.read);
    const choose = (isChosen: typeof isHopeless) =>
      statusEntriesOf(this.parameters.params.Reqdata)
        .map(({ GroupageService }) => ({
          GroupageService: chooseElements(GroupageService, elementLists, isChosen),
        }))
        .filter(({ GroupageService }) => elementsOf(GroupageService).length > 0);
    const hopeless = choose(isHopeless);
    if (hopeless.length === 0) return undefined;
    const others = choose((element) => !isHopeless(element));
    return {
      rest: others.length > 0 ? [this.withEntries(others)] : [],
      hopeless: this.withEntries(hopeless),
    };
  }

  private withEntries(entries: StatusEntry[]): Task {
    const { params, webserviceInterface } = this.parameters;
    const Reqdata = withEntries(params.Reqdata, entries);
    return new SetGroupageServiceStatusTask({ webserviceInterface, params: { ...params, Reqdata } });
  }

  /**
   * Whether a partner has refused one of several reports. The request is then divided, to show the driver which report
   * was refused.
   */
  override isRetryUseless(error: unknown): boolean {
    return this.isRefusedByPartner(error) && statusEntriesOf(this.parameters.params.Reqdata).length > 1;
  }

  /**
   * Shows the driver that a partner has refused a report. Returns whether this was possible: if so, the report is not
   * sent again.
   */
  private showRefusal(error: unknown): boolean {
    if (!this.isRefusedByPartner(error) || this.isRetryUseless(error)) return false;
    const params = {
      resultViewText: (error as WebServiceError).info.statusMessage,
      resultViewTitle: 'processingProcess.resultViewTitle.directHostInterface',
    };
    return this.router.routeTo('resultView', params) !== null;
  }

  private isRefusedByPartner(error: unknown): boolean {
    return this.interface === 'DirectHostInterface' && isRefusal(error);
  }
}
