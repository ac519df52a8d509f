/*
 * Turns rows of loading units and miscellaneous items into records. For both, the plain columns
 * are read first, then small steps correct or add single fields, and stored JSON comes last, from
 * separate columns and from the members of `json_obj`. The order counts where a step works on what
 * an earlier one has written, as with `active` and `owner`.
 */
import { parseDateTime } from '../../../core/date';
import { type FinalStep, type MappingTable, toRecord } from '../../../core/objectMapper';
import { readKeyValuePairs } from '../../data/keyValuePairs';
import type { LoadingUnit } from '../../data/loadingUnit';
import type { MiscItem } from '../../data/miscItem';
import { type ColumnFields, readColumnsStep } from '../columnFields';
import { asRecord, asRecords, readJsonColumns, readJsonObject } from './storedJson';

/**
 * Leaves out the key of the row, which `itemMappings` adds as `dbId`.
 */
export const loadingUnitFields: ColumnFields = {
  equipment_id: 'equipmentId',
  addr_id: 'addrId',
  trq_type: 'truckType',
  swapbody_position: 'swapBodyPosition',
  current_status: 'currentStatus',
  remark: 'remark',
  parking_position: 'parkingPosition',
  info_text_list: 'infoText',
  checkpoint: 'checkpoint',
  current_state: 'currentState',
  date_time: 'dateTime',
  action: 'action',
};

export const miscItemFields: ColumnFields = {
  ident: 'ident',
  item_type: 'itemType',
  branch: 'branch',
  label: 'label',
  current_status: 'currentStatus',
  checkpoint: 'checkpoint',
  current_state: 'currentState',
  date_time: 'dateTime',
  active: 'active',
};

const readValidTime: FinalStep = (item: LoadingUnit | MiscItem, _context, row) => {
  // If the time is null or empty, the field isn't touched and the record keeps the value it had.
  const { current_status_valid_time: time } = row;
  if (time) item.currentStatusValidTime = parseDateTime(time);
};

/** Adds the owner of a unit. Most units have none. */
const readOwner: FinalStep = (unit: LoadingUnit, _context, { owner_branch, owner_addr }) => {
  // Has to run before `readJsonColumns`, which writes the parsed address to `owner.addr` and so
  // needs an owner to write into. `addr` is null until then. A unit with only an address gets an
  // empty branch.
  if (owner_branch || owner_addr) unit.owner = { addr: null, branch: owner_branch ?? '' };
};

/**
 * With `satisfies`, the pairs are inferred as tuples and not as arrays of mixed elements, so they
 * still fit `readJsonObject` after being spread into the larger objects below.
 */
const commonJson = {
  keyValuePairs: ['keyValuePairs', readKeyValuePairs],
  stateSummaryList: ['stateSummaryList', asRecords('StateSummaryListElement')],
} satisfies Parameters<typeof readJsonObject>[1];

export const itemMappings: MappingTable = {
  loadingunit: {
    final: [
      readColumnsStep({ id: 'dbId', ...loadingUnitFields }),
      readOwner,
      readValidTime,
      readJsonColumns({
        origin: ['origin', asRecord('Registration')],
        addr: ['addr', asRecord('Address')],
        owner_addr: ['owner.addr', asRecord('Address')],
        seal_list: 'sealList',
        equipment_list: 'equipmentList',
        images: ['images', asRecords('Image')],
        geopos: ['geoPos', asRecord('GeoPosition')],
        task_ids_pro: 'taskIdsPro',
        task_ids_job: 'taskIdsJob',
      }),
      readJsonObject('json_obj', {
        ...commonJson,
        addInfoKeyValuePairs: ['addInfoKeyValuePairs', readKeyValuePairs],
        resetKeyValuePairs: 'resetKeyValuePairs',
        symbolicName: 'symbolicName',
        externalNo: 'externalNo',
        subType: 'subType',
        licenseNumber: 'licenseNumber',
      }),
    ],
  },
  miscItem: {
    final: [
      readColumnsStep({ id: 'dbId', ...miscItemFields }),
      (item: MiscItem) => {
        // Replaces the value that `readColumnsStep` has put there, so it must follow that step: 1
        // becomes true, while 0, null and undefined become false.
        item.active = Boolean(item.active);
      },
      readValidTime,
      readJsonObject('json_obj', {
        ...commonJson,
        addressGroups: 'addressGroups',
        sortId: 'sortId',
        flags: 'flags',
      }),
    ],
  },
  stateSummaryElement: {
    setValues: toRecord({ state: 'state', startTime: 'startTime', endTime: 'endTime', counter: 'counter' }),
  },
};
