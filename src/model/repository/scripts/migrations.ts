/** The statements that update a database from the former version to this one. */
interface Migration {
  /**
   * A database gets this entry's statements if its stored version is lower than this number; a
   * database that has exactly this version skips them. Versions have to rise from entry to entry,
   * because `getUpdateScript` takes the last matching entry as the newest one instead of searching
   * for the highest number. Gaps are fine, as between 731 and 735.
   */
  version: number;
  /**
   * The statements in the order in which they have to run; later ones may depend on earlier ones.
   * In 816, '{}' becomes '' before '{DEFAULT}' becomes '{}'; the other way round, the former
   * defaults would end as '' too. In 991, the activities are collected into one row before their
   * own rows are deleted. The list may be empty, as for 835, and then the entry only raises the
   * version of the database.
   */
  sqls: readonly string[];
}

/**
 * Either one statement or a list of them. `create` returns a single string while `add`,
 * `createIndices` and `rebuild` return arrays, so this type lets one call of `to` mix them freely.
 * Arrays may not be nested any deeper, because `to` flattens one level only.
 */
type Sqls = string | readonly string[];

/** The levels of tasks. Until version 980, there was the level "con" above tours. */
const LEVELS = ['con', 'pro', 'tra', 'job', 'uni'];

/**
 * Builds a migration and flattens its arguments: `concat` appends a string as one element, but
 * spreads an array into its elements. For example, 765 passes two strings from `create` and an
 * array with one string from `add`, which gives three statements in that order. Without further
 * arguments, as in `to(1023)`, the result is an empty list. The cast is needed because the type of
 * a bare `[]` would not accept strings here.
 */
const to = (version: number, ...sqls: Sqls[]): Migration => ({
  version,
  sqls: ([] as string[]).concat(...sqls),
});

/**
 * Gives one statement per column, since SQLite adds a single column with each ALTER TABLE:
 * `add('registration', 'hub_id TEXT', 'hub_com_obj TEXT')` returns two. Rows that exist already
 * get the default, or NULL if there is none, which is why 822 fills `invisible` afterwards. SQLite
 * accepts a NOT NULL column here only with a default that is not NULL, as for `send_tries`. Adding
 * a column that exists is an error, so these statements must not run twice on the same database.
 */
const add = (table: string, ...columns: string[]) =>
  columns.map((column) => `ALTER TABLE ${table} ADD ${column}`);

/**
 * Gives five statements, one for each entry of `LEVELS`, beginning with `task_con`. Since 980
 * drops that table, this helper fits only migrations with a version below 980; in a later one, the
 * first statement would fail because its table is gone. Later columns have to name their table
 * with `add`, as 1010 does for `task_tra`.
 */
const addToTasks = (column: string) => LEVELS.map((level) => `ALTER TABLE task_${level} ADD ${column}`);

/**
 * Works like `addToTasks`, with the same limit: `status_con` is dropped in 980 as well, so a later
 * migration cannot use this. For 722, the statements run from `ALTER TABLE status_con ADD done
 * TIMESTAMP` to the same change of `status_uni`. A column that only one level needs is added with
 * `add`, such as `geo_fence` of `status_tra` in 1040.
 */
const addToStatuses = (column: string) => LEVELS.map((level) => `ALTER TABLE status_${level} ADD ${column}`);

/**
 * `columns` is the whole text between the parentheses, so it can also hold table constraints such
 * as the `PRIMARY KEY (type, id)` of `md_anonymous`. If the table exists, the statement does
 * nothing, even if the columns of that table differ. To change the columns of an existing table,
 * use `add` or `rebuild` instead.
 */
const create = (table: string, columns: string) => `CREATE TABLE IF NOT EXISTS ${table} (${columns})`;

/** @param entries "index table column", several separated by commas */
const createIndices = (entries: string) =>
  entries.split(',').map((entry) => {
    // The entries come from a template literal with line breaks and indentation. Without `trim`,
    // an entry such as the first one would split into empty strings before its index name, and the
    // three parts would get wrong values. Between the parts there must be exactly one space,
    // because a second one would give an empty table or column name. A comma after the last entry
    // would add an entry without a table.
    const [index, table, column] = entry.trim().split(' ');
    // The first entry of 751 becomes `CREATE INDEX IF NOT EXISTS rel_con_pro_1 ON rel_con_pro
    // (task_pro_id)`. SQLite looks for the index name in the whole database, not just in the
    // table, so a name that is already taken means that no index is created and no error is
    // raised. The index covers one column and allows duplicates; the unique index of `image_pool`
    // is therefore written out in 995.
    return `CREATE INDEX IF NOT EXISTS ${index} ON ${table} (${column})`;
  });

/**
 * Creates a table again with other columns, and copies its data. `kept` lists the new columns that get data, and
 * `source` the old columns or expressions from which the data come.
 */
const rebuild = (table: string, columns: string, kept: string, source = kept) => [
  `ALTER TABLE ${table} RENAME TO tmp_${table}`,
  `CREATE TABLE ${table} (${columns})`,
  `INSERT INTO ${table} (${kept}) SELECT ${source} FROM tmp_${table}`,
  `DROP TABLE tmp_${table}`,
];

/**
 * Condition for the stored activities. Until version 991, each activity was a text of its own in `persistant_data`,
 * stored under the code that is also its member "value".
 */
const IS_ACTIVITY = `value LIKE '{%"value":"' || name || '"%}'`;

/**
 * All migrations since version 720. Add a new one at the end, with any higher version. Make the same change in
 * `create.sql`, and put the version into its last line. Never change an existing migration, because databases have
 * already been updated with it.
 */
export const migrations: readonly Migration[] = [
  to(720, add('add_info', 'mileage DOUBLE PRECISION', 'total_fuel_used DOUBLE PRECISION')),
  to(721, addToTasks('to_time TIMESTAMP')),
  to(722, addToStatuses('done TIMESTAMP')),
  to(
    725,
    rebuild(
      'registration',
      `id INTEGER PRIMARY KEY, md_vehicle_id INTEGER, md_driver_id INTEGER, deviceid INTEGER, tour_no TEXT,
      com_obj TEXT, branch TEXT, subcontractor TEXT, active BOOLEAN NOT NULL DEFAULT 0,
      CONSTRAINT Rel_39 FOREIGN KEY (md_driver_id) REFERENCES md_driver (id),
      CONSTRAINT Rel_40 FOREIGN KEY (md_vehicle_id) REFERENCES md_vehicle (id)`,
      'id, md_vehicle_id, md_driver_id, deviceid, active, tour_no, branch, subcontractor',
      "id, md_vehicle_id, md_driver_id, deviceid, active, comid, '', ''",
    ),
    "UPDATE persistant_data SET name='lastTourNo' WHERE name='lastComId'",
  ),
  to(726, addToStatuses('reason_code TEXT')),
  to(730, addToStatuses('group_flags INTEGER')),
  to(731, add('registration', 'user_mode TEXT')),
  to(735, add('message', 'sender_com_obj TEXT')),
  to(740, add('addr', 'latitude DOUBLE PRECISION', 'longitude DOUBLE PRECISION')),
  to(
    745,
    `CREATE TABLE masterData (id INTEGER PRIMARY KEY, version VARCHAR(40), content TEXT,
      planned_activation_date TIMESTAMP, activation_date TIMESTAMP, active BOOLEAN DEFAULT 0, md_type VARCHAR(40))`,
  ),
  to(747, add('message', 'status_add_info TEXT')),
  to(750, add('status_job', 'priority INTEGER'), 'ALTER TABLE masterData RENAME TO master_data'),
  to(
    751,
    createIndices(`
      rel_con_pro_1 rel_con_pro task_pro_id, rel_con_pro_2 rel_con_pro task_con_id,
      rel_pro_tra_1 rel_pro_tra task_tra_id, rel_pro_tra_2 rel_pro_tra task_pro_id,
      rel_tra_job_1 rel_tra_job task_job_id, rel_tra_job_2 rel_tra_job task_tra_id,
      rel_job_uni_1 rel_job_uni task_uni_id, rel_job_uni_2 rel_job_uni task_job_id,
      status_con_1 status_con processing_id, status_con_2 status_con task_id,
      status_pro_1 status_pro processing_id, status_pro_2 status_pro task_id,
      status_tra_1 status_tra processing_id, status_tra_2 status_tra task_id,
      status_job_1 status_job processing_id, status_job_2 status_job task_id,
      status_uni_1 status_uni processing_id, status_uni_2 status_uni task_id`),
  ),
  to(755, add('status_uni', 'unit_type TEXT', 'master_ref_id_label TEXT')),
  to(757, add('status_uni', 'package_info_name TEXT', 'package_info_no TEXT')),
  to(760, add('add_info', 'co_signer_list TEXT')),
  to(
    765,
    create(
      'vehicle_check_result',
      `id INTEGER PRIMARY KEY, value VARCHAR(200), text TEXT, date_time TIMESTAMP, latitude DOUBLE PRECISION,
      longitude DOUBLE PRECISION, remark TEXT, signer_name VARCHAR(25), signature_data TEXT`,
    ),
    create(
      'status_vehicle_check',
      `id INTEGER PRIMARY KEY, vehicle_check_result_id INTEGER NOT NULL, md_vehicle_id INTEGER NOT NULL,
      value VARCHAR(200), text TEXT, date_time TIMESTAMP, images TEXT, remark TEXT, edit_states TEXT, json_obj TEXT,
      CONSTRAINT Rel_60 FOREIGN KEY (md_vehicle_id) REFERENCES md_vehicle (id),
      CONSTRAINT Rel_59 FOREIGN KEY (vehicle_check_result_id) REFERENCES vehicle_check_result (id) ON DELETE CASCADE`,
    ),
    add('md_vehicle', 'vehicle_type VARCHAR(25)'),
  ),
  to(770, addToStatuses('zel3_ref_id_label VARCHAR(255)')),
  to(775, add('add_info', 'signer_type VARCHAR(200)')),
  to(
    780,
    add('md_driver', 'driver_name_1 VARCHAR(40)', 'driver_name_2 VARCHAR(40)', 'driver_name_3 VARCHAR(40)'),
  ),
  to(785, add('task_tra', 'position_no INTEGER')),
  to(
    790,
    rebuild(
      'vehicle_check_result',
      `id INTEGER PRIMARY KEY, value VARCHAR(200), text TEXT, date_time TIMESTAMP, remark TEXT,
      signer_name VARCHAR(25), signature_data TEXT, signer_type VARCHAR(25), send_state INTEGER, geopos TEXT,
      com_obj TEXT, version VARCHAR(200)`,
      'id, value, text, date_time, remark, signer_name, signature_data',
    ),
    add('status_vehicle_check', 'mileage DOUBLE PRECISION', 'total_fuel_used DOUBLE PRECISION'),
  ),
  to(800, addToTasks('not_registered INTEGER')),
  to(805, "UPDATE md_vehicle SET vehicle_type = 'truck' WHERE vehicle_type IS NULL"),
  to(
    810,
    'DELETE FROM status_vehicle_check',
    'DELETE FROM vehicle_check_result',
    "DELETE FROM md_vehicle WHERE vehicle_type = 'trailer'",
  ),
  to(812, add('task_job', 'appointment_shown INTEGER')),
  to(
    815,
    add(
      'message',
      'recipient_com_obj TEXT',
      'recipient_deviceid INTEGER',
      'recipient_vehicle_no VARCHAR(40)',
      'recipient_driver_no VARCHAR(40)',
    ),
    `UPDATE message SET recipient_com_obj = '{DEFAULT}', recipient_deviceid = 0, recipient_vehicle_no = '',
      recipient_driver_no = '' WHERE recipient_com_obj IS NULL`,
  ),
  to(
    816,
    "UPDATE message SET recipient_com_obj = '' WHERE recipient_com_obj = '{}'",
    "UPDATE message SET recipient_com_obj = '{}' WHERE recipient_com_obj = '{DEFAULT}'",
  ),
  to(818, add('task_pro', 'unique_identifier VARCHAR(200)')),
  to(820, add('message', 'last_reader TEXT', 'last_read_date_time TIMESTAMP')),
  to(821, add('message', 'origin TEXT')),
  to(822, add('message', 'invisible INTEGER'), 'UPDATE message SET invisible = 0 WHERE invisible IS NULL'),
  to(825, add('addr', 'geo_fence TEXT')),
  to(830, add('task_tra', 'unread INTEGER'), add('registration', 'date_time TIMESTAMP')),
  to(835),
  to(840, add('vehicle_check_result', 'server_id INTEGER')),
  to(
    845,
    create(
      'truck_equipment',
      `id INTEGER PRIMARY KEY, equipment_id VARCHAR(200), addr_id VARCHAR(200), trq_type VARCHAR(20),
      swapbody_position VARCHAR(200), current_status VARCHAR(20), remark VARCHAR(200), parking_position VARCHAR(200),
      info_text_list TEXT, action TEXT, seal_list TEXT, equipment_list TEXT, checkpoint VARCHAR(200), origin TEXT,
      send_state INTEGER, date_time TIMESTAMP, images TEXT, geopos TEXT`,
    ),
  ),
  to(850, add('master_data', 'software_version VARCHAR(40)')),
  to(855, add('task_pro', 'position_no INTEGER'), add('status_pro', 'position_no INTEGER')),
  to(
    860,
    add('processing', 'send_tries INTEGER NOT NULL DEFAULT 0'),
    add('message', 'send_tries INTEGER NOT NULL DEFAULT 0'),
    add('vehicle_check_result', 'send_tries INTEGER NOT NULL DEFAULT 0'),
    add('truck_equipment', 'send_tries INTEGER NOT NULL DEFAULT 0'),
    add('online_task', 'tries INTEGER NOT NULL DEFAULT 0'),
  ),
  to(865, addToStatuses('anonymous TEXT')),
  to(870, add('add_info', 'signer_of_packing_exchange TEXT')),
  to(
    875,
    rebuild(
      'registration',
      `id INTEGER PRIMARY KEY, md_vehicle_id INTEGER, md_driver_id INTEGER, deviceid TEXT, tour_no TEXT, com_obj TEXT,
      branch TEXT, subcontractor TEXT, active BOOLEAN NOT NULL DEFAULT 0, user_mode TEXT, date_time TIMESTAMP,
      md_co_driver_id INTEGER,
      CONSTRAINT Rel_39 FOREIGN KEY (md_driver_id) REFERENCES md_driver (id),
      CONSTRAINT Rel_40 FOREIGN KEY (md_vehicle_id) REFERENCES md_vehicle (id),
      CONSTRAINT Rel_56 FOREIGN KEY (md_co_driver_id) REFERENCES md_driver (id)`,
      `id, md_vehicle_id, md_driver_id, deviceid, tour_no, com_obj, branch, subcontractor, active, user_mode,
      date_time`,
    ),
  ),
  to(
    880,
    addToTasks('host_task_ref_id VARCHAR(200)'),
    LEVELS.map((level) => `UPDATE task_${level} SET host_task_ref_id = task_ref_id`),
    LEVELS.map((level) => `UPDATE task_${level} SET host_task_ref_id = '' WHERE not_registered = 1`),
  ),
  to(885, add('vehicle_check_result', 'co_signer_list TEXT')),
  to(890, add('add_info', 'anonymous TEXT')),
  to(895, add('registration', 'hub_id TEXT', 'hub_com_obj TEXT')),
  to(897, add('registration', 'label TEXT')),
  to(900, addToTasks('layer_state INTEGER')),
  to(
    905,
    'DROP TABLE truck_equipment',
    create(
      'loading_unit',
      `id INTEGER PRIMARY KEY, equipment_id VARCHAR(200), addr_id VARCHAR(200), addr TEXT, trq_type VARCHAR(20),
      swapbody_position VARCHAR(200), current_status VARCHAR(20), remark VARCHAR(200), parking_position VARCHAR(200),
      info_text_list TEXT, action TEXT, seal_list TEXT, equipment_list TEXT, task_ids_pro TEXT, task_ids_job TEXT,
      checkpoint VARCHAR(200), origin TEXT, send_state INTEGER, date_time TIMESTAMP, images TEXT, geopos TEXT`,
    ),
  ),
  to(910, add('processing', 'processing_process TEXT')),
  to(915, add('vehicle_check_result', 'check_type VARCHAR(200)', 'json_obj TEXT')),
  to(917, add('task_pro', 'active_for_transfer BOOLEAN DEFAULT 0')),
  to(920, add('status_tra', 'position_no_current INTEGER')),
  to(925, add('task_tra', 'pallets_storage_room_active INTEGER')),
  to(930, add('status_tra', 'priority INTEGER')),
  to(935, add('registration', 'last_tour_no TEXT', 'reroute_com_obj TEXT')),
  to(940, add('md_driver', 'driver_type VARCHAR(40)')),
  to(942, add('task_tra', 'json_obj TEXT')),
  to(
    945,
    add('md_vehicle', 'registration_type VARCHAR(25)'),
    add('md_driver', 'registration_type VARCHAR(25)'),
  ),
  to(947, add('processing', 'unique_request_id VARCHAR(200)')),
  to(950, add('processing', 'preliminary INTEGER NOT NULL DEFAULT 0', 'parent_id INTEGER')),
  to(955, add('processing', 'resume_data TEXT')),
  to(960, add('processing', 'host_processing_ref_id VARCHAR(200)')),
  to(965, addToTasks('task_group_id VARCHAR(200)')),
  to(970, addToTasks('order_code VARCHAR(200)')),
  to(
    971,
    [
      'branding',
      'comObject',
      'dataDefinition',
      'masterChamber',
      'masterLoadingUnit',
      'status',
      'statusVehicleCheck',
      'templates/%',
      'trainingData%',
    ].map((type) => `DELETE FROM master_data WHERE md_type LIKE '${type}'`),
  ),
  to(980, 'DROP TABLE con', 'DROP TABLE rel_con_pro', 'DROP TABLE task_con', 'DROP TABLE status_con'),
  to(
    981,
    ['tour_no', 'last_tour_no', 'branch', 'subcontractor', 'user_mode', 'hub_id', 'label'].map(
      (column) => `UPDATE registration SET ${column} = '' WHERE ${column} IS NULL OR ${column} = 'null'`,
    ),
  ),
  to(985, add('registration', 'add_info TEXT')),
  to(986, "UPDATE registration SET subcontractor = '' WHERE subcontractor = '[object Object]'"),
  to(
    990,
    create(
      'md_anonymous',
      `type VARCHAR(40) NOT NULL, id VARCHAR(40) NOT NULL, update_date_time TIMESTAMP NOT NULL, content TEXT,
      PRIMARY KEY (type, id)`,
    ),
    create(
      'md_customer',
      `id VARCHAR(40) PRIMARY KEY, update_date_time TIMESTAMP NOT NULL, name1 VARCHAR(200), name2 VARCHAR(200),
      name3 VARCHAR(200), street VARCHAR(200), street_number VARCHAR(200), city VARCHAR(200), postcode VARCHAR(200),
      country VARCHAR(200), phone_no VARCHAR(200), fax_no VARCHAR(200), email VARCHAR(200), contact_name VARCHAR(200),
      lift_required BOOLEAN NOT NULL DEFAULT 0, branch VARCHAR(200), json_obj TEXT`,
    ),
  ),
  to(
    991,
    `INSERT INTO persistant_data (name, value)
      SELECT 'activities', '[' || group_concat(value, ',') || ']' FROM persistant_data WHERE ${IS_ACTIVITY}`,
    `DELETE FROM persistant_data WHERE ${IS_ACTIVITY}`,
  ),
  to(992, add('addr', 'master_data TEXT')),
  to(
    995,
    create(
      'image_pool',
      'id INTEGER PRIMARY KEY, date_time TIMESTAMP, image_id TEXT, series_id TEXT, content TEXT, json_obj TEXT',
    ),
    'CREATE UNIQUE INDEX IF NOT EXISTS image_pool__image_id ON image_pool (image_id)',
  ),
  to(1000, add('add_info', 'signer_legitimation_no TEXT')),
  to(1005, 'DROP TABLE IF EXISTS status_message'),
  to(1010, add('task_tra', 'sorted INTEGER')),
  to(
    1015,
    create(
      'webservice_queue',
      `id INTEGER PRIMARY KEY, task_type TEXT NOT NULL, parameters TEXT, send_tries INTEGER NOT NULL DEFAULT 0,
      unique_request_id TEXT`,
    ),
    create('webservice_data', 'name TEXT PRIMARY KEY, value TEXT NOT NULL'),
    add('pro', 'server_processing_opened INTEGER'),
  ),
  to(
    1020,
    rebuild(
      'status_vehicle_check',
      `id INTEGER PRIMARY KEY, vehicle_check_result_id INTEGER NOT NULL, md_vehicle_id INTEGER, value VARCHAR(200),
      text TEXT, date_time TIMESTAMP, images TEXT, remark TEXT, edit_states TEXT, json_obj TEXT,
      mileage DOUBLE PRECISION, total_fuel_used DOUBLE PRECISION`,
      `id, vehicle_check_result_id, md_vehicle_id, value, text, date_time, images, remark, edit_states, json_obj,
      mileage, total_fuel_used`,
    ),
  ),
  to(1022, add('md_driver', 'json_obj TEXT'), add('md_vehicle', 'json_obj TEXT')),
  to(1023),
  to(1024),
  to(
    1025,
    "UPDATE webservice_queue SET task_type = 'deleteGroupageData' WHERE task_type = 'deleteWebserviceData'",
  ),
  to(1026),
  to(1028, add('add_info', 'total_gas_used DOUBLE PRECISION')),
  to(1030, 'UPDATE processing SET send_state = 200 WHERE send_state = 150'),
  to(1035, add('message', 'mailing_list TEXT')),
  to(1040, add('status_tra', 'geo_fence TEXT')),
  to(1041, add('loading_unit', 'current_status_valid_time TIMESTAMP')),
  to(1042, add('registration', 'user_name TEXT')),
  to(1045, add('loading_unit', 'owner_branch VARCHAR(25)', 'owner_addr TEXT')),
  to(1050, add('loading_unit', 'json_obj TEXT')),
  to(1052, add('loading_unit', 'current_state INTEGER')),
  to(
    1053,
    "UPDATE md_vehicle SET json_obj = NULL WHERE json_obj = '[object Object]'",
    "UPDATE md_driver SET json_obj = NULL WHERE json_obj = '[object Object]'",
  ),
  to(1055, add('md_vehicle', 'vehicle_sub_type VARCHAR(25)')),
  to(1058, add('md_customer', 'geo_fence TEXT')),
  to(1060, 'UPDATE online_task SET priority = 4'),
  to(1065, add('status_uni', 'sub_master_ref_id_label TEXT')),
  to(
    1070,
    create(
      'md_address_data',
      `addr_type VARCHAR(50) NOT NULL, addr_id VARCHAR(200) NOT NULL, update_date_time TIMESTAMP NOT NULL,
      name1 VARCHAR(200), name2 VARCHAR(200), name3 VARCHAR(200), street VARCHAR(200), street_number VARCHAR(200),
      city VARCHAR(200), postcode VARCHAR(200), country VARCHAR(200), phone_no VARCHAR(200), fax_no VARCHAR(200),
      email VARCHAR(200), contact_name VARCHAR(200), latitude DOUBLE PRECISION, longitude DOUBLE PRECISION,
      lift_required BOOLEAN NOT NULL DEFAULT 0, branch VARCHAR(200), order_code VARCHAR(50),
      enable_packing_account BOOLEAN NOT NULL DEFAULT 0, geo_fence TEXT, json_obj TEXT,
      PRIMARY KEY (addr_type, addr_id)`,
    ),
  ),
  to(1075),
  to(1080, add('add_info', 'json_obj TEXT')),
  to(
    1085,
    create(
      'misc_item',
      `id INTEGER PRIMARY KEY, ident VARCHAR(200), item_type VARCHAR(200), branch VARCHAR(200), label VARCHAR(200),
      current_status VARCHAR(20), current_status_valid_time TIMESTAMP, date_time TIMESTAMP, current_state INTEGER,
      checkpoint VARCHAR(200), state INTEGER, active BOOLEAN, send_state INTEGER, json_obj TEXT`,
    ),
  ),
  to(1087, "DELETE FROM webservice_queue WHERE task_type = 'sendVehicleCheckReport'"),
  to(1090, add('add_info', 'gps_track_distance DOUBLE PRECISION')),
];

/** Returns the statements that update a database of this version to the newest one, or undefined if it is not older. */
export function getUpdateScript(version: number): string[] | undefined {
  // The comparison is strict, so version 1085 selects 1087 and 1090, and version 1090 selects
  // nothing. A version below 720 selects the complete list, whatever its exact value. `filter`
  // keeps the order of `migrations`, and that matters because entries build on each other: 816
  // changes a column that 815 adds, and 1025 changes a table that 1015 creates.
  const newer = migrations.filter((migration) => migration.version > version);
  // This is the highest version only because `migrations` is in ascending order. If a lower
  // version stood at the end, the database would be stamped with it, and the next call would
  // select the higher ones again, whose ADD statements then fail because their columns exist. With
  // no newer migration, the index is -1 and `last` is undefined.
  const last = newer[newer.length - 1];
  // Covers a database that is up to date as well as one with a higher version than the last
  // migration, which is left as it is. Because of this return, a returned list is never empty: it
  // has at least the stamp, even if the selected migrations have no statements of their own.
  if (!last) return undefined;
  // The version is set once, to that of the last migration, and not after each step. Until this
  // statement has run, the database still counts as one of its old version, so the list has to be
  // carried out as a whole. An UPDATE adds no row, so `database_info` must already contain one.
  // SQLite's 'now' is in UTC, which fits the literal Z at the end of the format.
  const stamp = `UPDATE database_info SET version = ${last.version}, creation_date = strftime('%Y-%m-%dT%H:%M:%SZ', 'now')`;
  // Joins the lists of all selected migrations into one flat list, with the stamp at the end. For
  // version 1080, these are the single statements of 1085, 1087 and 1090 and then the stamp, four
  // in all. The result is a new array, so a caller can change it without touching `migrations`.
  return ([] as string[]).concat(...newer.map(({ sqls }) => sqls), stamp);
}
