import type { MasterDataRecords } from '../contracts/masterDataRecords';
import { Container, Inject } from '../core/dependencyInjection';
import { FirstPage } from '../core/firstPage';
import { ignoreError } from '../core/ignoreError';
import { MdRecords } from './mdRecords';
import { MdSettings } from './mdSettings';

/**
 * Master data that are sent and stored record by record. All stored records are also in memory, because screens need
 * them at once.
 */
export abstract class MdRecordManager<T> {
  @Inject(() => MdSettings) readonly mdSettings!: MdSettings;

  protected model!: MasterDataRecords;
  protected readonly records: MdRecords<T>;
  private loading?: Promise<void>;

  constructor(idOf: (record: T) => string) {
    Container.fillInjectionsOf(this);
    this.records = new MdRecords(idOf);
  }

  /** Reads the stored records after the first page is shown, because that page does not need them. */
  async initialize(model: MasterDataRecords): Promise<void> {
    this.model = model;
    Container.get(FirstPage).afterwards(() => this.load());
  }

  /**
   * Resolves when the stored records are in memory. Callers that need the records earlier call this function, too. If
   * reading fails, the records are missing until the next start or full update.
   */
  load(): Promise<void> {
    this.loading ??= this.readStored().catch(ignoreError);
    return this.loading;
  }

  protected abstract readStored(): Promise<void>;
}
