import type { Device } from '../contracts/device';
import type { MasterDataFilter, MasterDataTable, MasterDataVersion } from '../contracts/model';
import { AppInfo } from '../core/appInfo';
import type { DateTime } from '../core/date';
import { Container, Inject, Service } from '../core/dependencyInjection';
import { ignoreError } from '../core/ignoreError';
import { Signal } from '../core/signal';
import { compareVersions } from '../core/text';
import type { LogValues } from '../device/logRecord';
import { Reporting } from '../device/reporting';
import { localMasterData } from './localMasterData';
import { MdElement } from './mdElement';

/** Keeps the versions of all master data between starts. */
@Service()
export class MdStorage {
  @Inject(() => AppInfo) readonly app!: AppInfo;

  /** Dispatched when the list of the master data versions in use was read again. */
  readonly updateEvent = new Signal();
  private readonly elements = new Map<string, MdElement>();
  private table!: MasterDataTable;
  private versions: MasterDataVersion[] = [];
  /**
   * Types with stored versions. The database is not asked for other types: each start needs all types, and most of them
   * have no stored version.
   */
  private readonly storedTypes = new Set<string>();

  constructor() {
    Container.fillInjectionsOf(this);
  }

  async initialize(model: MasterDataTable, device: Device): Promise<void> {
    this.table = this.app.type === 'SMART' ? localMasterData : model;
    device.addSystemClockChangedListener(() => {
      for (const element of this.elements.values()) element.planActivation().catch(ignoreError);
    });
    const versions = await this.table.loadMasterData({}, true);
    for (const { mdType } of versions) this.storedTypes.add(mdType);
    this.versions = versions.filter(({ active }) => active);
  }

  /** Returns the element of a type, always the same object. */
  getElement<T>(type: string): MdElement<T> {
    let element = this.elements.get(type);
    if (!element) {
      element = new MdElement(type, this);
      element.updateEvent.add(() => {
        this.renewVersions().catch(ignoreError);
      });
      this.elements.set(type, element);
    }
    return element as MdElement<T>;
  }

  /** Returns the active versions, without their content. */
  getVersions(): MasterDataVersion[] {
    return this.versions;
  }

  async loadFromDB(
    type: string,
    anySoftwareVersion: boolean,
    includeInactive: boolean,
  ): Promise<MasterDataVersion | null> {
    if (!this.storedTypes.has(type)) return null;
    const filter: MasterDataFilter = { mdType: type };
    if (!anySoftwareVersion) filter.softwareVersion = this.app.version;
    if (!includeInactive) filter.active = 1;
    const [first] = await this.table.loadMasterData(filter);
    return first ?? null;
  }

  /** @param pattern "%" stands for any characters, "_" for one */
  listFromDB(pattern?: string): Promise<MasterDataVersion[]> {
    return this.table.loadMasterData(pattern ? { active: 1, mdType: pattern } : { active: 1 }, true);
  }

  /**
   * Stores a version. Ignores a version for an older app. A version for a newer app is stored, and is used when that
   * app runs.
   */
  async saveToDB(
    softwareVersion: string | null | undefined,
    version: string,
    content: unknown,
    plannedActivationDate: DateTime | null,
    activationDate: DateTime | null,
    active: boolean,
    type: string,
  ): Promise<void> {
    this.log('saveToDB', `saving masterData ${type}`, [
      ['softwareVersion', softwareVersion],
      ['version', version],
      ['plannedActivationDate', plannedActivationDate],
      ['activationDate', activationDate],
      ['active', active],
    ]);
    const age = softwareVersion ? compareVersions(this.app.version, softwareVersion) : 0;
    if (age > 0) return;
    this.storedTypes.add(type);
    await this.table.saveMasterData(
      softwareVersion,
      version,
      content,
      plannedActivationDate,
      activationDate,
      active && age === 0 ? 1 : 0,
      type,
    );
    this.deleteOld(type);
  }

  async setActiveInDB(id: number, type: string): Promise<void> {
    this.log('setActiveInDB', `activating masterData ${type}`, ['id', id]);
    await this.table.setMasterDataActive(id, type, 1);
    this.deleteOld(type);
  }

  getPlannedActivationFromDB(type: string): Promise<{ id: number; plannedActivationDate: string } | null> {
    return this.table.getPlannedActivationDateFromMasterData(this.app.version, type);
  }

  private async renewVersions(): Promise<void> {
    this.versions = await this.listFromDB();
    this.updateEvent.dispatch();
  }

  private deleteOld(type: string): void {
    this.table.deleteOldMasterData(this.app.version, type).catch(ignoreError);
  }

  private log(functionName: string, text: string, values: LogValues): void {
    // Not injected, because the log needs the settings, which are stored here.
    const reporting = Container.get(Reporting);
    reporting.report(
      reporting.LEVEL_NORMAL,
      'application',
      'application/mdStorage',
      functionName,
      text,
      values,
    );
  }
}
