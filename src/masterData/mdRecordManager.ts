import type { MasterDataRecords } from '../contracts/masterDataRecords';
import { Container, Inject } from '../core/dependencyInjection';
import { FirstPage } from '../core/firstPage';
import { ignoreError } from '../core/ignoreError';
import { MdRecords } from './mdRecords';
import { MdSettings } from './mdSettings';

/**
 * Master data that comes record by record. What the database has of it is kept in memory, since screens want it at
 * once.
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

  /** No first screen shows these records: they are read when the driver has it before him. */
  async initialize(model: MasterDataRecords): Promise<void> {
    this.model = model;
    Container.get(FirstPage).afterwards(() => this.load());
  }

  /**
   * Completes when the stored records can be found; whoever needs them earlier calls it, too. What cannot be read is
   * missing until the next full renewal.
   */
  load(): Promise<void> {
    this.loading ??= this.readStored().catch(ignoreError);
    return this.loading;
  }

  protected abstract readStored(): Promise<void>;
}
