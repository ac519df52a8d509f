import { Container, Inject } from '../../../core/dependencyInjection';
import type { RequestDescription } from '../../../core/errors';
import { type ServerAnswer, WebServiceClient } from '../client';
import { divideLists } from './divideRequest';
import { mergeRequests } from './mergeRequests';

/** The kinds of tasks in the queue. Their texts are stored, so they must never change. */
export enum TaskType {
  OpenProcessing = 'openProcessing',
  AddGroupageService = 'addGroupageService',
  SetGroupageServiceStatus = 'setGroupageServiceStatus',
  AddAndSetGroupageServiceStatus = 'addAndSetGroupageServiceStatus',
  CancelGroupageServiceStatus = 'cancelGroupageServiceStatus',
  IsFinalizeProcessingAllowed = 'isFinalizeProcessingAllowed',
  FinalizeProcessing = 'finalizeProcessing',
  IsSetGroupageServiceStatusAllowed = 'isSetGroupageServiceStatusAllowed',
  CloseProcessing = 'closeProcessing',
  DeleteGroupageData = 'deleteGroupageData',
  DoPackingTransaction = 'doPackingTransaction',
  DoItemTransaction = 'doItemTransaction',
  RerouteProcess = 'rerouteProcess',
  SetVehicleCheckResult = 'setVehicleCheckResult',
  SetItemCheckResult = 'setItemCheckResult',
  SendVehicleStatus = 'sendVehicleStatus',
  SetCoupleState = 'setCoupleState',
  SetLoadingUnitStatus = 'setLoadingUnitStatus',
  SetMiscItemStatus = 'setMiscItemStatus',
  SetActivityStatus = 'setActivityStatus',
  RegisterToDevice = 'registerToDevice',
  UnRegisterToDevice = 'unRegisterToDevice',
  ActivateDataTransfer = 'activateDataTransfer',
  ActivateDevice = 'activateDevice',
  AddTextMessage = 'addTextMessage',
  SetTextMessageStatusOrSynchronization = 'setTextMessageStatusOrSynchronization',
  DeleteMessengerData = 'deleteMessengerData',
  SetInstructionStatus = 'setInstructionStatus',
  InsertDriverEvent = 'insertDriverEvent',
  InsertComment = 'insertComment',
  SetDeviceReassignmentStatus = 'setDeviceReassignmentStatus',
}

/** A request without the data that `WebServiceClient` adds to all requests. */
export interface StoredRequest {
  // biome-ignore lint/suspicious/noExplicitAny: every operation has data of its own
  Reqdata?: any;
  /** Data of the only operation that does not use `Reqdata`. */
  ActivateData?: object[];
  RequestBasisData?: { UniqueRequestId?: string };
}

/** An operation of the back-end, and the parameters that were sent to it. */
export interface Call {
  request: RequestDescription;
  params: unknown;
}

/**
 * The back-end has accepted a request, but its answer lacks data that the task needs. The queue counts it as a refusal.
 */
export class IncompleteAnswerError extends Error {
  override readonly name = 'IncompleteAnswerError';
}

/**
 * A request to the back-end, as the queue stores it. The parameters are stored as JSON, from which a later run of the
 * app can create the task again.
 */
export abstract class Task<Parameters extends object = object, Result = unknown> {
  /** Whether the caller waits for the result. */
  isSync = false;
  /**
   * Whether the task was made in training mode. `executeTrainingMode` is then called instead of `execute`, even if
   * training mode has ended.
   */
  isTraining = false;
  /**
   * Whether the task is a part of a refused request that was divided. Such a part is given up after one more refusal.
   */
  isPart = false;
  /** The last call that the task has made. */
  lastCall?: Call;

  /**
   * @param uniqueRequestId the same for every attempt; if the task can be merged with others, empty until the first
   * attempt
   */
  constructor(
    readonly type: TaskType,
    readonly parameters: Parameters,
    public uniqueRequestId = '',
  ) {}

  abstract execute(): Promise<Result>;

  executeTrainingMode(): Promise<Result> {
    return this.execute();
  }

  /** Whether the task can be merged with others of its kind. */
  readonly merges: boolean = false;

  /**
   * Returns a task that replaces this one and the next, or undefined if they cannot be merged. Changes neither of them.
   */
  merge(_next: Task): Task | undefined {
    return undefined;
  }

  /** Whether the error is a final refusal, so that another try would be useless. */
  isRetryUseless(_error: unknown): boolean {
    return false;
  }

  /** Returns smaller tasks that can replace this one. If there are fewer than two, the task cannot be divided. */
  getParts(): Task[] {
    return [];
  }

  /**
   * Separates the parts that the back-end would refuse, because it has refused to add a task that they need. Returns
   * undefined if the whole task can be sent.
   */
  separateHopeless(): { rest: Task[]; hopeless?: Task } | undefined {
    return undefined;
  }

  /** Called when the task is given up. Later tasks may need to know that. */
  onGivenUp(): void {}
}

/**
 * The class of a task. Its constructor gets stored parameters, and its static method `create` builds the parameters of
 * a new task.
 */
export type TaskClass = new (parameters: never, uniqueRequestId?: string) => Task;

/** A task that calls the back-end. */
export abstract class RequestTask<
  Result = void,
  Parameters extends object = { params: StoredRequest },
> extends Task<Parameters, Result> {
  @Inject(() => WebServiceClient) readonly client!: WebServiceClient;

  constructor(type: TaskType, parameters: Parameters, uniqueRequestId?: string) {
    super(type, parameters, uniqueRequestId);
    Container.fillInjectionsOf(this);
  }

  /** Sends a copy of the request. The stored request stays as it is for the next try. */
  protected send(
    operation: RequestDescription,
    request = (this.parameters as { params: StoredRequest }).params,
  ): Promise<ServerAnswer> {
    const basisData = { ...request.RequestBasisData, UniqueRequestId: this.uniqueRequestId };
    const params = { ...request, RequestBasisData: basisData };
    this.lastCall = { request: operation, params };
    return this.client.request(operation, params);
  }
}

/**
 * Returns the base class of tasks that only report something: their answer is ignored, and nothing is sent in training
 * mode.
 *
 * @param lists names of the lists that can be merged with those of another task
 */
export const createReportTaskClass = (type: TaskType, operation: RequestDescription, ...lists: string[]) =>
  class extends RequestTask {
    override readonly merges = lists.length > 0;

    constructor(parameters: { params: StoredRequest }, uniqueRequestId?: string) {
      super(type, parameters, uniqueRequestId);
    }

    async execute(): Promise<void> {
      await this.send(operation);
    }

    override async executeTrainingMode(): Promise<void> {}

    override merge(next: Task): Task | undefined {
      if (lists.length === 0) return undefined;
      const { params } = next.parameters as { params: StoredRequest };
      const merged = mergeRequests(this.parameters.params, params, ...lists);
      return merged && this.withRequest(merged);
    }

    override getParts(): Task[] {
      return this.divide(...lists);
    }

    protected divide(...names: string[]): Task[] {
      const { params } = this.parameters;
      return divideLists(params.Reqdata, names).map((Reqdata) => this.withRequest({ ...params, Reqdata }));
    }

    private withRequest(params: StoredRequest): Task {
      return new (this.constructor as TaskClass)({ params } as never);
    }
  };
