/*
 * Keeps the versions of master data in an array and offers the asynchronous interface of the
 * database table on it. Saving and activating change the rows in place, and loading returns copies
 * of them. Both ways of activating a version first deactivate the other rows of its type, so that
 * one version replaces another.
 */
import type { MasterDataTable, MasterDataVersion } from '../../contracts/model';
import { moment } from '../../core/date';
import { stringLike } from '../../core/text';

/**
 * Creates a store of master data for tests. To simulate a restart, pass the same `rows` again. Old rows are never
 * deleted.
 */
export function createMasterDataTable(rows: MasterDataVersion[] = []): MasterDataTable {
  // Compares strictly, so a filter value of null does not match a row where the member is
  // undefined. An empty filter matches each row.
  const matches = (row: MasterDataVersion, filter: object) =>
    Object.entries(filter).every(([name, value]) => row[name as keyof MasterDataVersion] === value);
  const deactivate = (mdType: string) => {
    for (const row of rows) if (row.mdType === mdType) row.active = 0;
  };

  return {
    // Sorts the latest activation first; rows that were never activated count as 0 and come last.
    // `filter` has already made a new array, so the order of `rows` stays.
    async loadMasterData({ mdType = '%', ...filter }, withoutContent) {
      return rows
        .filter((row) => stringLike(row.mdType, mdType) && matches(row, filter))
        .sort((a, b) => Number(b.activationDate ?? 0) - Number(a.activationDate ?? 0))
        .map((row) => ({ ...row, content: withoutContent ? undefined : row.content }));
    },
    async saveMasterData(
      softwareVersion,
      version,
      content,
      plannedActivationDate,
      activationDate,
      active,
      mdType,
    ) {
      // This must precede the search below, which only finds inactive rows. Saving the active
      // version again as active thus overwrites its row and keeps its id, instead of adding a
      // second one.
      if (active) deactivate(mdType);
      const key = { softwareVersion: softwareVersion ?? '', version, mdType };
      const stored = rows.find((row) => matches(row, { ...key, active: 0 }));
      const row = { id: rows.length + 1, ...key, content, plannedActivationDate, activationDate, active };
      if (stored) Object.assign(stored, row, { id: stored.id });
      else rows.push(row);
    },
    async setMasterDataActive(id, mdType, active) {
      // All rows of the type are deactivated even if no row has this id; the type then has no
      // active version.
      deactivate(mdType);
      const activationDate = moment();
      Object.assign(rows.find((row) => row.id === id) ?? {}, { active, activationDate });
      return activationDate.toISOString();
    },
    async getPlannedActivationDateFromMasterData(softwareVersion, mdType) {
      // Only versions that were never activated are candidates, and the one with the earliest
      // planned date wins.
      const [next] = rows
        .filter((row) => matches(row, { softwareVersion, mdType, active: 0, activationDate: null }))
        .filter((row) => row.plannedActivationDate)
        .sort((a, b) => Number(a.plannedActivationDate) - Number(b.plannedActivationDate));
      return next
        ? { id: next.id, plannedActivationDate: String(next.plannedActivationDate?.toISOString()) }
        : null;
    },
    async deleteOldMasterData() {},
  };
}
