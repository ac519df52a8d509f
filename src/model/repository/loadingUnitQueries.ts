import { isTruthy, keep } from '../../core/fields';
import type { Row } from '../../device/sqlite/plugin';
import { LoadingUnit } from '../data/loadingUnit';
import { LoadingUnitSet } from '../data/loadingUnitSet';
import { toColumns } from './columnFields';
import { toJsonColumn, toJsonText } from './jsonColumn';
import { loadingUnitFields } from './mapping/itemColumns';
import type { ColumnValues } from './queryBuilder';
import type { Repository } from './repository';
import { markSentSql, saveRow, selectUnsent } from './savedRows';
import { SendState } from './sendState';
import { isOneOf, type Sql, sql, where } from './sql';

const TABLE = 'loading_unit';

const columnsOf = (unit: LoadingUnit): ColumnValues => ({
  ...toColumns(loadingUnitFields, unit),
  current_status_valid_time: unit.currentStatusValidTime?.toISOString(),
  addr: toJsonText(unit.addr),
  owner_branch: unit.owner?.branch || null,
  owner_addr: toJsonText(unit.owner?.addr),
  seal_list: toJsonText(unit.sealList),
  equipment_list: toJsonText(unit.equipmentList),
  task_ids_pro: toJsonText(unit.taskIdsPro),
  task_ids_job: toJsonText(unit.taskIdsJob),
  origin: toJsonText(unit.origin),
  images: toJsonText(unit.images),
  geopos: toJsonText(unit.geoPos),
  json_obj: toJsonColumn(
    keep(isTruthy, {
      keyValuePairs: unit.keyValuePairs,
      addInfoKeyValuePairs: unit.addInfoKeyValuePairs,
      stateSummaryList: unit.stateSummaryList,
      resetKeyValuePairs: unit.resetKeyValuePairs,
      symbolicName: unit.symbolicName,
      externalNo: unit.externalNo,
      subType: unit.subType,
      licenseNumber: unit.licenseNumber,
    }),
  ),
});

/** Returns the latest entry of each unit. A unit that was recorded at several places has one entry for each place. */
function findLatest(units: readonly LoadingUnit[]): Iterable<LoadingUnit> {
  const latest = new Map<string, LoadingUnit>();
  for (const unit of units)
    if (!latest.get(unit.equipmentId)?.dateTime.isAfter(unit.dateTime)) latest.set(unit.equipmentId, unit);
  return latest.values();
}

/** Swap bodies, trailers and other containers at a checkpoint. */
export const loadingUnits = {
  /** @param isKnown whether the back-end already knows this state of the unit. Then it is not sent. */
  saveLoadingUnit(unit: LoadingUnit, isKnown = false): Promise<void> {
    const sendState = isKnown ? SendState.SEND_STATE_READY : SendState.SEND_STATE_TO_BE_SENT;
    const { equipmentId, checkpoint, addrId } = unit;
    const isSame = sql`equipment_id = ${equipmentId} AND equipment_id <> '' AND checkpoint = ${checkpoint}
      AND addr_id IS ${addrId}`;
    // An unsent entry of another stop is kept, so that it is sent as well.
    const isOther = isKnown ? undefined : sql`addr_id IS NOT ${addrId}`;
    return saveRow(
      this,
      TABLE,
      unit,
      { ...columnsOf(unit), send_state: sendState },
      { isSame, recreateIfDeleted: true, isOther },
    );
  },

  /** Saves only the address of a unit. This does not change whether the unit has to be sent. */
  async saveLoadingUnitAddress({ dbId, addr }: LoadingUnit): Promise<void> {
    await this.write(this.qb.updateTable(TABLE, { addr: toJsonText(addr) }, sql`id = ${dbId}`));
  },

  /**
   * Returns the units of a checkpoint. The other filters are ignored if they are missing or empty. The address "0" is
   * ignored, too.
   */
  async loadLoadingUnits(
    checkpoint: string,
    addressId?: string | null,
    truckTypes?: readonly string[] | null,
    jobTaskIds?: readonly string[] | null,
  ): Promise<LoadingUnitSet> {
    const conditions = [sql`checkpoint = ${checkpoint}`];
    if (addressId && addressId !== '0') conditions.push(sql`addr_id = ${addressId}`);
    if (truckTypes?.length) conditions.push(isOneOf('trq_type', truckTypes));
    const rows = await this.select(sql`SELECT * FROM loading_unit ${where(conditions)} ORDER BY id`);
    const units = rows
      .map((row) => this._readLoadingUnit(row))
      .filter(({ taskIdsJob }) => !jobTaskIds?.length || taskIdsJob.some((id) => jobTaskIds.includes(id)));
    const set = new LoadingUnitSet();
    for (const unit of findLatest(units)) set.addLoadingUnit(unit, checkpoint);
    return set;
  },

  /** Returns the unsent units in the order of their entries, because a unit must be taken before it is given back. */
  async loadUnsentLoadingUnits(): Promise<LoadingUnitSet> {
    const units = await selectUnsent(this, TABLE, (row) => this._readLoadingUnit(row));
    const set = new LoadingUnitSet();
    set.loadingUnits(units.filter(({ equipmentId }) => equipmentId));
    return set;
  },

  async updateLoadingUnitSendState(set: LoadingUnitSet): Promise<void> {
    await this.write(this.markLoadingUnitsSentSql(set));
  },

  /** Returns the statements that mark the units as sent, for the transaction that also queues them. */
  markLoadingUnitsSentSql({ loadingUnits }: LoadingUnitSet): Sql[] {
    return markSentSql(TABLE, loadingUnits(), ['addr']);
  },

  /** Deletes the units that match all given values. Without any values, all units are deleted. */
  async deleteLoadingUnits(
    checkpoint?: string | null,
    addressId?: string | null,
    unit?: Pick<LoadingUnit, 'dbId' | 'equipmentId'> | null,
  ): Promise<void> {
    const conditions: Sql[] = [];
    if (checkpoint) conditions.push(sql`checkpoint = ${checkpoint}`);
    if (addressId) conditions.push(sql`addr_id = ${addressId}`);
    if (unit)
      conditions.push(unit.equipmentId ? sql`equipment_id = ${unit.equipmentId}` : sql`id = ${unit.dbId}`);
    await this.write(sql`DELETE FROM loading_unit ${where(conditions)}`);
  },

  _readLoadingUnit(row: Row): LoadingUnit {
    return this.objectMapper.map(row, new LoadingUnit(), 'loadingunit');
  },
} satisfies ThisType<Repository>;
