import type {
  MasterDataAnswer,
  MasterDataParameters,
  MasterDataRequests,
} from '../contracts/masterDataRequests';
import { type DateTime, moment } from '../core/date';
import { Container, Inject } from '../core/dependencyInjection';
import type { MdElement } from './mdElement';
import { MdStorage } from './mdStorage';

/** Holds one kind of master data. */
export abstract class MdElementManager<T> {
  @Inject(() => MdStorage) readonly mdStorage!: MdStorage;

  protected readonly element: MdElement<T>;
  protected model!: MasterDataRequests;
  protected data!: T;

  constructor(elementType: string) {
    Container.fillInjectionsOf(this);
    this.element = this.mdStorage.getElement(elementType);
  }

  async initialize(model: MasterDataRequests): Promise<void> {
    this.model = model;
    this.element.updateEvent.add(this.setData, this);
    await this.element.initialize();
  }

  getData(): T {
    return this.data;
  }

  setData(data: T): void {
    this.data = data;
  }

  getLastRequestTime(): DateTime | null {
    const version = this.element.getVersion();
    const time = version && version !== '0' ? moment(version, moment.ISO_8601) : null;
    return time?.isValid() ? time : null;
  }

  /** Stores the content, which replaces the former one. */
  protected store(content: T, requestTime: DateTime): Promise<void> {
    return this.element.save(null, requestTime.toISOString(), null, content);
  }
}

/** Holds one kind of master data, and updates it from the back-end. */
export abstract class MdContentManager<T> extends MdElementManager<T> {
  /**
   * Asks the back-end whether the data have changed since the last answer. With `full`, asks for all data, even if
   * nothing has changed.
   */
  async checkForUpdate(parameters?: MasterDataParameters, full = false): Promise<void> {
    const lastRequestTime = full ? null : this.getLastRequestTime();
    const request = lastRequestTime ? { ...parameters, lastRequestTime } : parameters;
    await this.processUpdate(await this.requestUpdate(request));
  }

  /** Stores an answer, unless it is empty. */
  async processUpdate(answer?: MasterDataAnswer | null): Promise<void> {
    const content = answer?.content;
    if (!answer || !content || (Array.isArray(content) && content.length === 0)) return;
    await this.store(content as T, answer.requestTime);
  }

  protected abstract requestUpdate(parameters?: MasterDataParameters): Promise<MasterDataAnswer | null>;
}
