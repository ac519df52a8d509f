import { Container, Inject } from '../../../core/dependencyInjection';
import type { RequestDescription } from '../../../core/errors';
import { type ServerAnswer, WebServiceClient } from '../client';
import { divideLists } from './divide';
import { mergeRequests } from './mergeRequests';

/** The kinds of writes to the back-end. Their texts are stored: they never change. */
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

/** A request without what the client adds. */
export interface StoredRequest {
  // biome-ignore lint/suspicious/noExplicitAny: every operation has data of its own
  Reqdata?: any;
  /** One operation has its data here instead. */
  ActivateData?: object[];
  RequestBasisData?: { UniqueRequestId?: string };
}

/** A call of the back-end with all that was sent. */
export interface Call {
  request: RequestDescription;
  params: unknown;
}

/** The back-end has accepted a request, but its answer lacks what the task needs of it. The queue counts it as a refusal. */
export class IncompleteAnswerError extends Error {
  override readonly name = 'IncompleteAnswerError';
}

/**
 * One write to the back-end, as the queue keeps it. The parameters are stored as JSON, and a later run of the app
 * builds the task from them.
 */
export abstract class Task<Parameters extends object = object, Result = unknown> {
  /** It is being sent while its caller waits for the result. */
  isSync = false;
  /** It was made in training mode and stays practice, whatever mode is on when it runs. */
  isTraining = false;
  /** It went together with others, which were refused often enough: one more refusal is the last word. */
  isPart = false;
  /** What it has sent last. */
  lastCall?: Call;

  /** @param uniqueRequestId empty until it is sent for the first time; then the same for every try */
  constructor(
    readonly type: TaskType,
    readonly parameters: Parameters,
    public uniqueRequestId = '',
  ) {}

  abstract execute(): Promise<Result>;

  executeTrainingMode(): Promise<Result> {
    return this.execute();
  }

  /** Whether it can become one with others of its kind. */
  readonly merges: boolean = false;

  /** One task in the place of this one and the next, or nothing. Changes neither. */
  merge(_next: Task): Task | undefined {
    return undefined;
  }

  /** The back-end has refused it, and would not take it later. */
  isLastWord(_error: unknown): boolean {
    return false;
  }

  /** Smaller tasks in the place of this one. Without several there is nothing to be taken apart. */
  takeApart(): Task[] {
    return [];
  }

  /** Takes out what can only be refused, since something was refused before. Nothing: it can go as it is. */
  leaveOut(): { rest: Task[]; hopeless?: Task } | undefined {
    return undefined;
  }

  /** The back-end will never take it. Later tasks may have to know. */
  onGivenUp(): void {}
}

/** Tasks are built from what was stored; `create` of the class builds the parameters of a new one. */
export type TaskClass = new (parameters: never, uniqueRequestId?: string) => Task;

/** A task that is one call of the back-end. */
export abstract class RequestTask<
  Result = void,
  Parameters extends object = { params: StoredRequest },
> extends Task<Parameters, Result> {
  @Inject(() => WebServiceClient) readonly client!: WebServiceClient;

  constructor(type: TaskType, parameters: Parameters, uniqueRequestId?: string) {
    super(type, parameters, uniqueRequestId);
    Container.fillInjectionsOf(this);
  }

  /** Sends a copy: the stored request stays as it is for the next try. */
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
 * The base of tasks that report something: nobody reads the answer, and nothing is sent in training mode.
 *
 * @param lists of the request: those of two tasks can go as one
 */
export const reportTask = (type: TaskType, operation: RequestDescription, ...lists: string[]) =>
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

    override takeApart(): Task[] {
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
