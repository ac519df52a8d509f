import type { MasterDataFilter, MasterDataTable, MasterDataVersion } from '../../contracts/model';
import { whileBusy } from '../../core/whileBusy';
import type { Model } from '../model';
import type { Repository } from '../repository/repository';
import { makeUniqueId } from '../uniqueId';

type MasterDataOperation<Name extends keyof MasterDataTable> = MasterDataTable[Name];

/** What screens and services reach of the database. */
export const storage = {
  savePersistantData(name: string, text: string): Promise<void> {
    return this._repository.savePersistantData(name, text);
  },

  /** Undefined when nothing is stored. */
  loadPersistantData(name: string): Promise<string | undefined> {
    return this._repository.loadPersistantData(name);
  },

  deletePersistantData(name: string): Promise<void> {
    return this._repository.deletePersistantData(name);
  },

  /** The group with the name, and all whose names begin with it and a dot. */
  loadPersistantGroup(group: string): Promise<Map<string, string>> {
    return this._repository.loadPersistantGroup(group);
  },

  savePersistantGroup(group: string, texts: ReadonlyMap<string, string | undefined>): Promise<void> {
    return this._repository.savePersistantGroup(group, texts);
  },

  loadMasterData(filter: MasterDataFilter, withoutContent?: boolean): Promise<MasterDataVersion[]> {
    return this._repository.loadMasterData(filter, withoutContent);
  },

  saveMasterData(...version: Parameters<MasterDataOperation<'saveMasterData'>>): Promise<void> {
    return this._repository.saveMasterData(...version);
  },

  setMasterDataActive(id: number, mdType: string, active: 0 | 1): Promise<string> {
    return this._repository.setMasterDataActive(id, mdType, active);
  },

  getPlannedActivationDateFromMasterData(
    softwareVersion: string,
    mdType: string,
  ): Promise<{ id: number; plannedActivationDate: string } | null> {
    return this._repository.getPlannedActivationDateFromMasterData(softwareVersion, mdType);
  },

  deleteOldMasterData(softwareVersion: string, mdType: string): Promise<void> {
    return this._repository.deleteOldMasterData(softwareVersion, mdType);
  },

  deleteDatabase(): Promise<void> {
    return this._repository.deleteDatabase();
  },

  queryDatabase(statement: string): ReturnType<Repository['queryDatabase']> {
    return this._repository.queryDatabase(statement);
  },

  /** @param sync the driver waits for it */
  getBluetoothDeviceData(type: string, sync = true): Promise<{ deviceAddress: string; deviceName: string }> {
    return whileBusy(sync, () => this._repository.loadBluetoothDeviceData(type));
  },

  /** @param sync the driver waits for it */
  async setBluetoothDeviceData(address: string, name: string, type: string, sync = true): Promise<void> {
    try {
      await whileBusy(sync, () => this._repository.saveBluetoothDeviceData(address, name, type));
    } finally {
      this.bluetoothChangedEvent.dispatch();
    }
  },

  generateUniqueId: makeUniqueId,
} satisfies ThisType<Model>;
