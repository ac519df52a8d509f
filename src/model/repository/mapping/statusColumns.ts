/*
 * Turns the row of a task status into a status record, with one mapping rule per task level.
 * `makeStatusRule` builds the rule from the level's columns in `statusFields`, its JSON fields in
 * `statusKeys` and its joined addresses in `statusAddresses`. Additional info has a rule of its
 * own in the same table, which the status rule calls by name through the mapper. Anonymous data
 * are first copied as parsed, and `readAnonymous` turns them into records in a second pass.
 */
import type { ObjectFactory } from '../../../core/objectFactory';
import type { FinalStep, MappingRule, MappingTable, ObjectMapper } from '../../../core/objectMapper';
import { AddInfo } from '../../data/addInfo';
import { Address } from '../../data/address';
import type { KeyValuePairs } from '../../data/keyValuePairs';
import type { BaseTaskStatus } from '../../data/status/taskStatus';
import { type TaskLevel, taskLevels } from '../../data/taskLevel';
import { type ColumnFields, readColumnsStep } from '../columnFields';
import { statusKeys } from './statusKeys';
import {
  asGeoFence,
  asList,
  asPlain,
  asRecord,
  asRecords,
  readFields,
  readJsonColumns,
  readJsonObject,
  type StoredFields,
} from './storedJson';

const commonFields: ColumnFields = {
  date_time: 'datetime',
  value: 'value',
  order_state: 'orderState',
  ref_id_label: 'refIdLabel',
  zel3_ref_id_label: 'zel3RefIdLabel',
  remark: '_remark',
  done: 'done',
};

/** The fields that have a column of their own. */
export const statusFields: Record<TaskLevel, ColumnFields> = {
  pro: { ...commonFields, position_no: 'positionNo' },
  tra: { ...commonFields, position_no: 'positionNo', priority: 'priority' },
  job: {
    ...commonFields,
    unit_counter: 'unitCounter',
    weight: 'weight',
    loading_meter: 'loadingMeter',
    volume: 'volume',
    storing_position: 'storingPosition',
    priority: 'priority',
  },
  uni: {
    ...commonFields,
    unit_type: 'unitType',
    master_ref_id_label: 'masterRefIdLabel',
    sub_master_ref_id_label: 'subMasterRefIdLabel',
    package_info_name: 'packageInfoName',
    package_info_no: 'packageInfoNo',
  },
};

/**
 * The address fields of a status, by the names of their columns without "_id". For example, the column "stop_addr_id"
 * contains the row id of the address in the field `address`.
 */
export const statusAddresses: Record<TaskLevel, Record<string, string>> = {
  pro: {},
  tra: { stop_addr: 'address' },
  job: { addressee_addr: 'addressee', dispatcher_addr: 'dispatcher', freightpayer_addr: 'freightPayer' },
  uni: {},
};

/**
 * The `id` column is not listed here. The `addInfo` rule adds it, just as the status rules add it
 * to `statusFields`.
 */
export const addInfoFields: ColumnFields = {
  ref_id: 'refId',
  signer_type: 'signerType',
  signer_name: 'signerName',
  signature_data: 'signatureData',
  mileage: 'mileage',
  gps_track_distance: 'gpsTrackDistance',
  total_fuel_used: 'fuelConsumption',
  total_gas_used: 'gasConsumption',
};

type Anonymous = Record<string, object | null>;

/**
 * Reads anonymous data. Packages of screens can define records and mapping rules for these data, with names such as
 * "AnonymousToHost.tra.NAME".
 */
export function readAnonymous(
  stored: unknown,
  kind: string,
  factory: ObjectFactory,
  mapper: ObjectMapper,
): Anonymous {
  const read: Anonymous = {};
  for (const [name, value] of Object.entries((stored ?? {}) as Anonymous)) {
    const type = `${kind}.${name}`;
    // If the factory has no object for the name, the data are mapped into a plain list or object,
    // so that the target has the shape of the stored value.
    const record = factory.createObject(type) ?? (Array.isArray(value) ? [] : {});
    // Falsy values such as null or 0 are dropped. Other values that are not objects are copied
    // without a rule.
    if (value) read[name] = typeof value === 'object' ? mapper.map(value, record, type) : value;
  }
  return read;
}

interface StoredPair {
  key: string;
  [type: string]: unknown;
}

/**
 * Converts the key-value pairs of earlier versions. These stored only the pairs of the task, in a list, with each value
 * under the name of its type.
 */
function modernizePairs(stored: Record<string, unknown>): Record<string, unknown> {
  // An object or a missing value passes unchanged, so this step can run for rows of both kinds.
  if (!Array.isArray(stored.keyValuePairs)) return stored;
  const taskKeyValuePairs: KeyValuePairs = {};
  for (const { key, ...value } of stored.keyValuePairs as StoredPair[]) {
    // Without `key`, the first remaining name is the type: { key: 'a', number: 5 } becomes a: {
    // type: 'number', value: 5 }. A pair without a type is skipped, and of two pairs with the same
    // key the later one wins.
    const [type] = Object.keys(value);
    if (type) taskKeyValuePairs[key] = { type, value: value[type] };
  }
  // The spread comes second, so `taskKeyValuePairs` that are already stored win over the converted
  // ones. The null keeps the old list from reaching the reader of `keyValuePairs`, because empty
  // values are not copied.
  return { taskKeyValuePairs, ...stored, keyValuePairs: null };
}

const makeStatusRule = (level: TaskLevel): MappingRule => {
  const storedFields: StoredFields = {};
  // The two conditions are skipped, as they matter for storing and not for reading. `syncId` gives
  // 'syncId', while `statusText`, with null as its reader, gives 'text' without a conversion.
  for (const [name, [, , read, field = name]] of Object.entries(statusKeys[level]))
    storedFields[name] = read ? [field, read] : field;

  // A joined record is read if its key column has a value. For "tra", a value in `stop_addr__id`
  // turns the columns with the prefix `stop_addr__` into an `Address` in the field `address`. The
  // anonymous data of the additional info are converted here, because their record names contain
  // the level, which the shared `addInfo` rule does not know.
  const readJoined: FinalStep = (status: BaseTaskStatus, _context, row, factory, mapper) => {
    if (row.add_info__ref_id) {
      const addInfo = mapper.map(row, new AddInfo(), 'addInfo', 'add_info__');
      addInfo.anonymous = readAnonymous(addInfo.anonymous, `AnonymousStatus.${level}`, factory, mapper);
      status.addInfo = addInfo;
    }
    for (const [name, field] of Object.entries(statusAddresses[level]))
      if (row[`${name}__id`])
        Object.assign(status, { [field]: mapper.map(row, new Address(), 'address', `${name}__`) });
  };

  // The anonymous data of the status itself stay as parsed, because their record names depend on
  // what the status is used for. `addTask` converts them.
  return {
    final: [
      readColumnsStep({ ...statusFields[level], id: 'dbId' }),
      (status, _context, row, factory) =>
        readFields(row.json_obj, storedFields, status, factory, modernizePairs),
      readJsonColumns({
        images: ['_image', asRecords('Image')],
        reason_code: ['reasonCode', asRecords('ReasonCode')],
        anonymous: 'anonymous',
        geo_fence: ['geoFenceList', asList(asGeoFence)],
      }),
      readJoined,
      (status: BaseTaskStatus, _context, { processing_id, group_flags }) => {
        status.dbProcessingId = processing_id;
        // Null and 0 both skip the conversion, so the flags stay as they are.
        if (group_flags) status.convertIntegerValueToGroupFlags(group_flags);
      },
    ],
  };
};

const asLegitimation = asRecord('LegitimationNo');

export const statusMappings: MappingTable = {
  addInfo: {
    final: [
      readColumnsStep({ ...addInfoFields, id: 'dbId' }),
      readJsonColumns({
        geopos: ['geoPos', asRecord('GeoPosition')],
        co_signer_list: ['coSignerList', asList(asPlain({ signerLegitimationNo: asLegitimation }))],
        signer_of_packing_exchange: 'signerOfPackingExchange',
        signer_legitimation_no: ['signerLegitimationNo', asLegitimation],
        anonymous: 'anonymous',
      }),
      readJsonObject('json_obj', { signerAuthorizationCode: 'signerAuthorizationCode' }),
    ],
  },
};
for (const level of taskLevels) statusMappings[`${level}Status`] = makeStatusRule(level);
