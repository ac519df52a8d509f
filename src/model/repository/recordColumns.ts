/*
 * Lists which columns are read from each kind of record and which other records are joined to it.
 * The query builder walks through these descriptions recursively and turns each column into a
 * selected one and each nested record into a LEFT JOIN. The names are put into the SQL text as
 * they stand, so each must exist in its table.
 */
import type { TaskLevel } from '../data/taskLevel';

/** The columns of a record, and its nested records. */
export interface RecordColumns {
  columns: readonly string[];
  /** The nested records by name. Each is the row of `table` whose id is in the column `key`. */
  nested?: Record<string, RecordColumns & { table: string; key: string }>;
}

/**
 * Without `trim`, the line break at the start of a multi-line text would yield an empty column
 * name.
 */
const list = (text: string) => text.trim().split(/\s+/);

const taskColumns = list(
  'id task_ref_id host_task_ref_id ptask_ref_id task_group_id checkpoint to_time layer_state order_code',
);

/**
 * Only columns of the `task_` tables belong here. `createTaskQuery` adds those of the item itself,
 * such as `ref_id`.
 */
export const tasks: Record<TaskLevel, RecordColumns> = {
  pro: { columns: [...taskColumns, 'position_no', 'active_for_transfer'] },
  tra: { columns: [...taskColumns, 'position_no', 'pallets_storage_room_active', 'json_obj', 'sorted'] },
  job: { columns: [...taskColumns, 'appointment_shown'] },
  uni: { columns: taskColumns },
};

export const addInfo: RecordColumns = {
  columns: list(`
    id processing_id ref_id geopos signer_name signature_data mileage total_fuel_used total_gas_used co_signer_list
    signer_type signer_legitimation_no signer_of_packing_exchange anonymous json_obj gps_track_distance`),
};

export const address: RecordColumns = {
  columns: list(`
    id addr_id name1 name2 name3 street street_number city domicile district province postcode country info_text
    phone_no fax_no mobile_no email contact_name latitude longitude matchcode addr_type geo_fence master_data`),
};

const statusColumns = list(`
  id processing_id date_time value order_state ref_id_label zel3_ref_id_label reason_code remark json_obj images done
  group_flags anonymous`);

/**
 * Each address name sets both the key column and the prefix of the results: "stop_addr" is joined
 * through `stop_addr_id` and returned as "status__stop_addr__name1" if the prefix is "status".
 */
function status(ownColumns: string, ...addresses: string[]): RecordColumns {
  const nested: RecordColumns['nested'] = { add_info: { ...addInfo, table: 'add_info', key: 'add_info_id' } };
  for (const name of addresses) nested[name] = { ...address, table: 'addr', key: `${name}_id` };
  return { columns: [...statusColumns, ...list(ownColumns)], nested };
}

export const statuses: Record<TaskLevel, RecordColumns> = {
  pro: status('position_no'),
  tra: status('position_no priority geo_fence', 'stop_addr'),
  job: status(
    'unit_counter weight loading_meter volume storing_position priority',
    'addressee_addr',
    'dispatcher_addr',
    'freightpayer_addr',
  ),
  uni: status('unit_type master_ref_id_label sub_master_ref_id_label package_info_name package_info_no'),
};

export const processing: RecordColumns = {
  columns: list(`
    id processing_ref_id host_processing_ref_id send_state preliminary parent_id processing_process resume_data`),
};

/**
 * Has no `key`, because a registration refers to this table through two different columns.
 */
const driver = {
  table: 'md_driver',
  columns: list(`
    id driver_no driver_card_no driver_name_1 driver_name_2 driver_name_3 driver_type registration_type json_obj`),
};

/**
 * Driver and co-driver are joined from the same table. The names of the nested records keep their
 * aliases apart, for example `reg__driver` and `reg__co_driver`.
 */
export const registration: RecordColumns = {
  columns: list(`
    id deviceid tour_no last_tour_no com_obj branch subcontractor active date_time hub_id hub_com_obj reroute_com_obj
    label add_info user_name`),
  nested: {
    driver: { ...driver, key: 'md_driver_id' },
    co_driver: { ...driver, key: 'md_co_driver_id' },
    vehicle: {
      table: 'md_vehicle',
      key: 'md_vehicle_id',
      columns: list(`
        id vehicle_no vehicle_registration_no vehicle_identification_no vehicle_type registration_type json_obj
        vehicle_sub_type`),
    },
  },
};

/**
 * The registration of a point is not nested here; `getGeoTrackByRegistration` joins it itself.
 */
export const trackPoint: RecordColumns = {
  columns: list('id timestamp latitude longitude altitude speed type_of_fix satellites hdop accuracy'),
};
