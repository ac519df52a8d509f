/*
 * Keeps master data as JSON in the local storage, with one record per type under a prefixed key.
 * Saving writes the record of its type, and loading reads all prefixed keys, drops unusable
 * records and then applies the filter.
 */
import type { MasterDataFilter, MasterDataTable, MasterDataVersion } from '../contracts/model';
import { moment } from '../core/date';
import { stringLike } from '../core/text';

const PREFIX = 'md:';

/**
 * JSON keeps dates as texts, so they are turned back into date objects. A missing date becomes
 * null.
 */
const toDateTime = (text: unknown) => (text ? moment(text as string) : null);

function readVersion(key: string): MasterDataVersion | undefined {
  try {
    const record = JSON.parse(localStorage.getItem(key) ?? '');
    return {
      ...record,
      plannedActivationDate: toDateTime(record.plannedActivationDate),
      activationDate: toDateTime(record.activationDate),
    };
  } catch {
    return undefined; // an unreadable record counts as missing
  }
}

/**
 * The type is compared as a pattern, so "translation.%" finds all languages. Other members must be
 * strictly equal, even one that the filter names with the value undefined.
 */
function matches(record: MasterDataVersion, { mdType, ...filter }: MasterDataFilter): boolean {
  const names = Object.keys(filter) as (keyof typeof filter)[];
  return (
    (mdType === undefined || stringLike(record.mdType, mdType)) &&
    names.every((name) => record[name] === filter[name])
  );
}

/** Master data in the local storage of the web view. Only the active version of each kind is stored there. */
export const localMasterData: MasterDataTable = {
  async loadMasterData(filter, withoutContent) {
    const records = Object.keys(localStorage)
      .filter((key) => key.startsWith(PREFIX))
      .map(readVersion);
    // Unreadable records must go before `matches` reads their members.
    return records
      .filter((record) => record?.content != null)
      .map((record) => record as MasterDataVersion)
      .filter((record) => matches(record, filter))
      .map(({ content, ...record }) => (withoutContent ? record : { ...record, content }));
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
    // Storing an inactive version would overwrite the active one, as both share a key.
    if (!active) return;
    const record = {
      id: Date.now(),
      softwareVersion: softwareVersion ?? '',
      version,
      content,
      plannedActivationDate,
      activationDate,
      active,
      mdType,
    };
    localStorage.setItem(PREFIX + mdType, JSON.stringify(record));
  },

  // These methods leave the storage unchanged.
  setMasterDataActive: async () => moment().toISOString(),
  getPlannedActivationDateFromMasterData: async () => null,
  deleteOldMasterData: async () => {},
};
