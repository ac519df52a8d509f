import { isTruthy, keep } from '../../core/fields';
import type { Row } from '../../device/sqlite/plugin';
import { MiscItem } from '../data/miscItem';
import { toColumns } from './columnFields';
import { toJsonColumn } from './jsonColumn';
import { miscItemFields } from './mapping/itemColumns';
import type { ColumnValues } from './queryBuilder';
import type { Repository } from './repository';
import { markSentSql, saveRow, selectUnsent } from './savedRows';
import { SendState } from './sendState';
import { isOneOf, type Sql, sql, where } from './sql';

const TABLE = 'misc_item';

function columnsOf(item: MiscItem): ColumnValues {
  const { keyValuePairs, addressGroups, sortId, flags, stateSummaryList } = item;
  return {
    ...toColumns(miscItemFields, item),
    current_status_valid_time: item.currentStatusValidTime?.toISOString(),
    json_obj: toJsonColumn(keep(isTruthy, { keyValuePairs, addressGroups, sortId, flags, stateSummaryList })),
  };
}

/** Keys, devices and other things that are handed between branches and drivers. */
export const miscItems = {
  /** @param isKnown whether the back-end already knows this state of the item. Then it is not sent. */
  saveMiscItem(item: MiscItem, isKnown = false): Promise<void> {
    const sendState = isKnown ? SendState.SEND_STATE_READY : SendState.SEND_STATE_TO_BE_SENT;
    const isSame = sql`ident = ${item.ident} AND ident <> ''`;
    return saveRow(
      this,
      TABLE,
      item,
      { ...columnsOf(item), send_state: sendState },
      { isSame, recreateIfDeleted: true },
    );
  },

  /** Returns the items of these types, or all items if there are no types. */
  async loadMiscItems(types?: readonly string[] | null): Promise<MiscItem[]> {
    const conditions = types?.length ? [isOneOf('item_type', types)] : [];
    const rows = await this.select(sql`SELECT * FROM misc_item ${where(conditions)} ORDER BY id`);
    return rows.map((row) => this._readMiscItem(row));
  },

  loadUnsentMiscItems(): Promise<MiscItem[]> {
    return selectUnsent(this, TABLE, (row) => this._readMiscItem(row));
  },

  async updateMiscItemsSendState(items: readonly MiscItem[]): Promise<void> {
    await this.write(this.markMiscItemsSentSql(items));
  },

  /** Returns the statements that mark the items as sent, for the transaction that also queues them. */
  markMiscItemsSentSql(items: readonly MiscItem[]): Sql[] {
    return markSentSql(TABLE, items);
  },

  /** Deletes the items that match all given values. Without any values, all items are deleted. */
  async deleteMiscItems(
    checkpoint?: string | null,
    item?: Pick<MiscItem, 'dbId' | 'ident'> | null,
  ): Promise<void> {
    const conditions: Sql[] = [];
    if (checkpoint) conditions.push(sql`checkpoint = ${checkpoint}`);
    if (item) conditions.push(item.ident ? sql`ident = ${item.ident}` : sql`id = ${item.dbId}`);
    await this.write(sql`DELETE FROM misc_item ${where(conditions)}`);
  },

  _readMiscItem(row: Row): MiscItem {
    return this.objectMapper.map(row, new MiscItem(), 'miscItem');
  },
} satisfies ThisType<Repository>;
