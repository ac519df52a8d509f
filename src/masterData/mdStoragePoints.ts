import type { MasterDataRequests } from '../contracts/masterDataRequests';
import { Registration } from '../contracts/registration';
import { Inject, Service } from '../core/dependencyInjection';
import { ignoreError } from '../core/ignoreError';
import type { MasterDataEntry } from './mdArrayManager';
import { MdElementManager } from './mdContentManager';
import { MdSettings } from './mdSettings';

/** The gates, pitches and halls where goods are put. */
@Service()
export class MdStoragePoints extends MdElementManager<MasterDataEntry[]> {
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;
  @Inject(() => Registration) private readonly registration!: Registration;

  protected override data: MasterDataEntry[] = [];

  constructor() {
    super('storagePoints');
  }

  override async initialize(model: MasterDataRequests): Promise<void> {
    await super.initialize(model);
    this.registration.registrationChangedEvent.add(({ branch }) => {
      const { enable, filterByBranch } = this.mdSettings.getGroup('core.masterData.storagePoints');
      if (branch && enable && filterByBranch) this.checkForUpdate(true).catch(ignoreError);
    });
  }

  /**
   * @param reset asks for all storage points, because the stored ones belong to another branch. If there is no network,
   * the next update asks for them.
   */
  async checkForUpdate(reset = false): Promise<void> {
    if (reset) await this.element.save(null, '', null, this.data);
    const { filterByBranch } = this.mdSettings.getGroup('core.masterData.storagePoints');
    const branch = this.registration.getBranch();
    if (filterByBranch && !branch) return;

    const lastRequestTime = this.getLastRequestTime() ?? undefined;
    const branchNos = filterByBranch ? [branch] : [];
    const answer = await this.model.requestStoragePointsMasterData({ branchNos, lastRequestTime });
    // If the branch has changed meanwhile, the storage points of the new one may already be stored.
    if (filterByBranch && this.registration.getBranch() !== branch) return;
    const points = (answer?.content ?? []) as MasterDataEntry[];
    // An empty answer to a request for all storage points means that there are none any more.
    const isNew = points.length > 0 || (!lastRequestTime && this.data.length > 0);
    if (answer && isNew) await this.store(points, answer.requestTime);
  }

  /** Returns the storage points of a type, or all. */
  getStoragePoints(type?: string): MasterDataEntry[] {
    return type ? this.data.filter(({ Type }) => Type === type) : this.data;
  }
}
