-- The tables of the newest version. If you change them, add a migration to "migrations.ts" that makes the same change.
-- The script is split at every semicolon, so do not use one within a statement or a comment.
--
-- Tour data has four levels: pro (tour), tra (stop), job (consignment), uni (unit). Foreign keys are not enforced,
-- but checked when the app starts.

CREATE TABLE IF NOT EXISTS pro (
  id INTEGER PRIMARY KEY,
  ref_id VARCHAR(200),
  server_processing_opened INTEGER
);

CREATE TABLE IF NOT EXISTS tra (
  id INTEGER PRIMARY KEY,
  ref_id VARCHAR(200)
);

CREATE TABLE IF NOT EXISTS job (
  id INTEGER PRIMARY KEY,
  ref_id VARCHAR(200)
);

CREATE TABLE IF NOT EXISTS uni (
  id INTEGER PRIMARY KEY,
  ref_id VARCHAR(200)
);

CREATE TABLE IF NOT EXISTS task_pro (
  id INTEGER PRIMARY KEY,
  pro_id INTEGER NOT NULL,
  current_status_id INTEGER,
  merged_status_id INTEGER,
  target_status_id INTEGER,
  task_ref_id VARCHAR(200),
  host_task_ref_id VARCHAR(200),
  ptask_ref_id VARCHAR(200),
  task_group_id VARCHAR(200),
  checkpoint VARCHAR(200),
  to_time TIMESTAMP,
  position_no INTEGER,
  layer_state INTEGER,
  active_for_transfer BOOLEAN DEFAULT 0,
  order_code VARCHAR(200),
  CONSTRAINT Rel_02 FOREIGN KEY (pro_id) REFERENCES pro (id) ON DELETE CASCADE,
  CONSTRAINT Rel_50 FOREIGN KEY (current_status_id) REFERENCES status_pro (id),
  CONSTRAINT Rel_51 FOREIGN KEY (merged_status_id) REFERENCES status_pro (id),
  CONSTRAINT Rel_52 FOREIGN KEY (target_status_id) REFERENCES status_pro (id)
);

CREATE TABLE IF NOT EXISTS task_tra (
  id INTEGER PRIMARY KEY,
  tra_id INTEGER NOT NULL,
  current_status_id INTEGER,
  merged_status_id INTEGER,
  target_status_id INTEGER,
  task_ref_id VARCHAR(200),
  host_task_ref_id VARCHAR(200),
  ptask_ref_id VARCHAR(200),
  task_group_id VARCHAR(200),
  checkpoint VARCHAR(200),
  to_time TIMESTAMP,
  position_no INTEGER,
  layer_state INTEGER,
  pallets_storage_room_active INTEGER,
  json_obj TEXT,
  order_code VARCHAR(200),
  sorted INTEGER,
  CONSTRAINT Rel_03 FOREIGN KEY (tra_id) REFERENCES tra (id) ON DELETE CASCADE,
  CONSTRAINT Rel_47 FOREIGN KEY (target_status_id) REFERENCES status_tra (id),
  CONSTRAINT Rel_48 FOREIGN KEY (merged_status_id) REFERENCES status_tra (id),
  CONSTRAINT Rel_49 FOREIGN KEY (current_status_id) REFERENCES status_tra (id)
);

CREATE TABLE IF NOT EXISTS task_job (
  id INTEGER PRIMARY KEY,
  job_id INTEGER NOT NULL,
  current_status_id INTEGER,
  merged_status_id INTEGER,
  target_status_id INTEGER,
  task_ref_id VARCHAR(200),
  host_task_ref_id VARCHAR(200),
  ptask_ref_id VARCHAR(200),
  task_group_id VARCHAR(200),
  checkpoint VARCHAR(200),
  to_time TIMESTAMP,
  appointment_shown INTEGER,
  layer_state INTEGER,
  order_code VARCHAR(200),
  CONSTRAINT Rel_04 FOREIGN KEY (job_id) REFERENCES job (id) ON DELETE CASCADE,
  CONSTRAINT Rel_53 FOREIGN KEY (target_status_id) REFERENCES status_job (id),
  CONSTRAINT Rel_54 FOREIGN KEY (merged_status_id) REFERENCES status_job (id),
  CONSTRAINT Rel_55 FOREIGN KEY (current_status_id) REFERENCES status_job (id)
);

CREATE TABLE IF NOT EXISTS task_uni (
  id INTEGER PRIMARY KEY,
  uni_id INTEGER NOT NULL,
  current_status_id INTEGER,
  merged_status_id INTEGER,
  target_status_id INTEGER,
  task_ref_id VARCHAR(200),
  host_task_ref_id VARCHAR(200),
  ptask_ref_id VARCHAR(200),
  task_group_id VARCHAR(200),
  checkpoint VARCHAR(200),
  to_time TIMESTAMP,
  layer_state INTEGER,
  order_code VARCHAR(200),
  CONSTRAINT Rel_05 FOREIGN KEY (uni_id) REFERENCES uni (id) ON DELETE CASCADE,
  CONSTRAINT Rel_56 FOREIGN KEY (target_status_id) REFERENCES status_uni (id),
  CONSTRAINT Rel_57 FOREIGN KEY (merged_status_id) REFERENCES status_uni (id),
  CONSTRAINT Rel_58 FOREIGN KEY (current_status_id) REFERENCES status_uni (id)
);

CREATE TABLE IF NOT EXISTS rel_pro_tra (
  id INTEGER PRIMARY KEY,
  task_tra_id INTEGER NOT NULL,
  task_pro_id INTEGER NOT NULL,
  from_time TIMESTAMP,
  to_time TIMESTAMP,
  CONSTRAINT Rel_09 FOREIGN KEY (task_pro_id) REFERENCES task_pro (id),
  CONSTRAINT Rel_10 FOREIGN KEY (task_tra_id) REFERENCES task_tra (id)
);
CREATE INDEX IF NOT EXISTS rel_pro_tra_1 ON rel_pro_tra (task_tra_id);
CREATE INDEX IF NOT EXISTS rel_pro_tra_2 ON rel_pro_tra (task_pro_id);

CREATE TABLE IF NOT EXISTS rel_tra_job (
  id INTEGER PRIMARY KEY,
  task_job_id INTEGER NOT NULL,
  task_tra_id INTEGER NOT NULL,
  from_time TIMESTAMP,
  to_time TIMESTAMP,
  CONSTRAINT Rel_11 FOREIGN KEY (task_tra_id) REFERENCES task_tra (id),
  CONSTRAINT Rel_12 FOREIGN KEY (task_job_id) REFERENCES task_job (id)
);
CREATE INDEX IF NOT EXISTS rel_tra_job_1 ON rel_tra_job (task_job_id);
CREATE INDEX IF NOT EXISTS rel_tra_job_2 ON rel_tra_job (task_tra_id);

CREATE TABLE IF NOT EXISTS rel_job_uni (
  id INTEGER PRIMARY KEY,
  task_uni_id INTEGER NOT NULL,
  task_job_id INTEGER NOT NULL,
  from_time TIMESTAMP,
  to_time TIMESTAMP,
  CONSTRAINT Rel_13 FOREIGN KEY (task_job_id) REFERENCES task_job (id),
  CONSTRAINT Rel_14 FOREIGN KEY (task_uni_id) REFERENCES task_uni (id)
);
CREATE INDEX IF NOT EXISTS rel_job_uni_1 ON rel_job_uni (task_uni_id);
CREATE INDEX IF NOT EXISTS rel_job_uni_2 ON rel_job_uni (task_job_id);

CREATE TABLE IF NOT EXISTS status_pro (
  id INTEGER PRIMARY KEY,
  add_info_id INTEGER,
  processing_id INTEGER,
  task_id INTEGER NOT NULL,
  date_time TIMESTAMP,
  value VARCHAR(5),
  order_state INTEGER,
  ref_id_label VARCHAR(200),
  zel3_ref_id_label VARCHAR(200),
  reason_code TEXT,
  remark TEXT,
  json_obj TEXT,
  images TEXT,
  done TIMESTAMP,
  group_flags INTEGER,
  position_no INTEGER,
  anonymous TEXT,
  CONSTRAINT Rel_16 FOREIGN KEY (task_id) REFERENCES task_pro (id) ON DELETE CASCADE,
  CONSTRAINT Rel_44 FOREIGN KEY (processing_id) REFERENCES processing (id),
  CONSTRAINT Rel_48 FOREIGN KEY (add_info_id) REFERENCES add_info (id)
);
CREATE INDEX IF NOT EXISTS status_pro_1 ON status_pro (processing_id);
CREATE INDEX IF NOT EXISTS status_pro_2 ON status_pro (task_id);

CREATE TABLE IF NOT EXISTS status_tra (
  id INTEGER PRIMARY KEY,
  add_info_id INTEGER,
  processing_id INTEGER,
  task_id INTEGER NOT NULL,
  date_time TIMESTAMP,
  value VARCHAR(5),
  order_state INTEGER,
  ref_id_label VARCHAR(200),
  zel3_ref_id_label VARCHAR(200),
  reason_code TEXT,
  remark TEXT,
  json_obj TEXT,
  images TEXT,
  done TIMESTAMP,
  group_flags INTEGER,
  stop_addr_id INTEGER,
  position_no INTEGER,
  anonymous TEXT,
  priority INTEGER,
  geo_fence TEXT,
  CONSTRAINT Rel_17 FOREIGN KEY (task_id) REFERENCES task_tra (id) ON DELETE CASCADE,
  CONSTRAINT Rel_43 FOREIGN KEY (processing_id) REFERENCES processing (id),
  CONSTRAINT Rel_46 FOREIGN KEY (stop_addr_id) REFERENCES addr (id),
  CONSTRAINT Rel_49 FOREIGN KEY (add_info_id) REFERENCES add_info (id)
);
CREATE INDEX IF NOT EXISTS status_tra_1 ON status_tra (processing_id);
CREATE INDEX IF NOT EXISTS status_tra_2 ON status_tra (task_id);

CREATE TABLE IF NOT EXISTS status_job (
  id INTEGER PRIMARY KEY,
  add_info_id INTEGER,
  processing_id INTEGER,
  task_id INTEGER NOT NULL,
  date_time TIMESTAMP,
  value VARCHAR(5),
  order_state INTEGER,
  ref_id_label VARCHAR(200),
  zel3_ref_id_label VARCHAR(200),
  reason_code TEXT,
  remark TEXT,
  json_obj TEXT,
  images TEXT,
  done TIMESTAMP,
  group_flags INTEGER,
  addressee_addr_id INTEGER,
  dispatcher_addr_id INTEGER,
  freightpayer_addr_id INTEGER,
  unit_counter INTEGER,
  weight DOUBLE PRECISION,
  loading_meter DOUBLE PRECISION,
  volume DOUBLE PRECISION,
  storing_position DOUBLE PRECISION,
  priority INTEGER,
  anonymous TEXT,
  CONSTRAINT Rel_18 FOREIGN KEY (task_id) REFERENCES task_job (id) ON DELETE CASCADE,
  CONSTRAINT Rel_42 FOREIGN KEY (processing_id) REFERENCES processing (id),
  CONSTRAINT Rel_50 FOREIGN KEY (addressee_addr_id) REFERENCES addr (id),
  CONSTRAINT Rel_51 FOREIGN KEY (dispatcher_addr_id) REFERENCES addr (id),
  CONSTRAINT Rel_52 FOREIGN KEY (freightpayer_addr_id) REFERENCES addr (id),
  CONSTRAINT Rel_50 FOREIGN KEY (add_info_id) REFERENCES add_info (id)
);
CREATE INDEX IF NOT EXISTS status_job_1 ON status_job (processing_id);
CREATE INDEX IF NOT EXISTS status_job_2 ON status_job (task_id);

CREATE TABLE IF NOT EXISTS status_uni (
  id INTEGER PRIMARY KEY,
  add_info_id INTEGER,
  processing_id INTEGER,
  task_id INTEGER NOT NULL,
  date_time TIMESTAMP,
  value VARCHAR(5),
  order_state INTEGER,
  ref_id_label VARCHAR(200),
  zel3_ref_id_label VARCHAR(200),
  reason_code TEXT,
  remark TEXT,
  json_obj TEXT,
  images TEXT,
  done TIMESTAMP,
  group_flags INTEGER,
  unit_type TEXT,
  master_ref_id_label TEXT,
  package_info_name TEXT,
  package_info_no TEXT,
  anonymous TEXT,
  sub_master_ref_id_label TEXT,
  CONSTRAINT Rel_19 FOREIGN KEY (task_id) REFERENCES task_uni (id) ON DELETE CASCADE,
  CONSTRAINT Rel_41 FOREIGN KEY (processing_id) REFERENCES processing (id),
  CONSTRAINT Rel_51 FOREIGN KEY (add_info_id) REFERENCES add_info (id)
);
CREATE INDEX IF NOT EXISTS status_uni_1 ON status_uni (processing_id);
CREATE INDEX IF NOT EXISTS status_uni_2 ON status_uni (task_id);

CREATE TABLE IF NOT EXISTS addr (
  id INTEGER PRIMARY KEY,
  addr_id VARCHAR(200),
  name1 VARCHAR(200),
  name2 VARCHAR(200),
  name3 VARCHAR(200),
  street VARCHAR(200),
  street_number VARCHAR(200),
  city VARCHAR(200),
  domicile VARCHAR(200),
  district VARCHAR(200),
  province VARCHAR(200),
  postcode VARCHAR(200),
  country VARCHAR(200),
  info_text VARCHAR(200),
  phone_no VARCHAR(200),
  fax_no VARCHAR(200),
  mobile_no VARCHAR(200),
  email VARCHAR(200),
  contact_name VARCHAR(200),
  latitude DOUBLE PRECISION,
  longitude DOUBLE PRECISION,
  matchcode VARCHAR(200),
  addr_type VARCHAR(200),
  geo_fence TEXT,
  master_data TEXT
);

CREATE TABLE IF NOT EXISTS md_vehicle (
  id INTEGER PRIMARY KEY,
  vehicle_no VARCHAR(40),
  vehicle_registration_no VARCHAR(13),
  vehicle_identification_no VARCHAR(17) NOT NULL,
  vehicle_type VARCHAR(25) NOT NULL,
  registration_type VARCHAR(25),
  json_obj TEXT,
  vehicle_sub_type VARCHAR(25)
);

CREATE TABLE IF NOT EXISTS md_driver (
  id INTEGER PRIMARY KEY,
  driver_no VARCHAR(40),
  driver_card_no VARCHAR(16),
  driver_name_1 VARCHAR(40),
  driver_name_2 VARCHAR(40),
  driver_name_3 VARCHAR(40),
  driver_type VARCHAR(40),
  registration_type VARCHAR(25),
  json_obj TEXT
);

CREATE TABLE IF NOT EXISTS registration (
  id INTEGER PRIMARY KEY,
  md_vehicle_id INTEGER,
  md_driver_id INTEGER,
  deviceid TEXT,
  tour_no TEXT,
  last_tour_no TEXT,
  com_obj TEXT,
  branch TEXT,
  subcontractor TEXT,
  active BOOLEAN NOT NULL DEFAULT 0,
  date_time TIMESTAMP,
  md_co_driver_id INTEGER,
  hub_id TEXT,
  hub_com_obj TEXT,
  reroute_com_obj TEXT,
  label TEXT,
  add_info TEXT,
  user_name TEXT,
  CONSTRAINT Rel_39 FOREIGN KEY (md_driver_id) REFERENCES md_driver (id),
  CONSTRAINT Rel_40 FOREIGN KEY (md_vehicle_id) REFERENCES md_vehicle (id),
  CONSTRAINT Rel_56 FOREIGN KEY (md_co_driver_id) REFERENCES md_driver (id)
);

CREATE TABLE IF NOT EXISTS processing (
  id INTEGER PRIMARY KEY,
  processing_ref_id VARCHAR(200),
  host_processing_ref_id VARCHAR(200),
  send_state INTEGER NOT NULL,
  preliminary INTEGER NOT NULL DEFAULT 0,
  parent_id INTEGER,
  registration_id INTEGER,
  processing_process TEXT,
  resume_data TEXT,
  CONSTRAINT Rel_40 FOREIGN KEY (registration_id) REFERENCES registration (id),
  CONSTRAINT Rel_59 FOREIGN KEY (parent_id) REFERENCES processing (id)
);

CREATE TABLE IF NOT EXISTS bluetooth_devices (
  mox_type VARCHAR(40) PRIMARY KEY,
  address VARCHAR(20),
  name VARCHAR(200)
);

CREATE TABLE IF NOT EXISTS database_info (
  id INTEGER PRIMARY KEY,
  version INTEGER,
  creation_date TIMESTAMP
);

CREATE TABLE IF NOT EXISTS tour (
  id INTEGER PRIMARY KEY,
  state INTEGER NOT NULL DEFAULT 0
);

CREATE TABLE IF NOT EXISTS message (
  id INTEGER PRIMARY KEY,
  message_no VARCHAR(40),
  in_reply_to_no VARCHAR(40),
  message_thread_no VARCHAR(40),
  priority VARCHAR(40),
  date_time TIMESTAMP NOT NULL,
  subject VARCHAR(1000),
  msg_text TEXT,
  attachment_list TEXT,
  status_read_flag INTEGER,
  status_received_flag INTEGER,
  status_deleted_flag INTEGER,
  status_transmitted_flag INTEGER,
  status_date_time TIMESTAMP,
  status_add_info TEXT,
  entry_no VARCHAR(40),
  send_state INTEGER NOT NULL,
  sender_com_obj TEXT,
  sender_deviceid TEXT,
  sender_vehicle_no VARCHAR(40),
  sender_driver_no VARCHAR(40),
  sender_subcontractor VARCHAR(40),
  sender_branch VARCHAR(40),
  sender_tour VARCHAR(40),
  sender_order_planning_system VARCHAR(40),
  sender_user VARCHAR(40),
  sender_external_no VARCHAR(40),
  recipient_com_obj TEXT,
  recipient_deviceid TEXT,
  recipient_vehicle_no VARCHAR(40),
  recipient_driver_no VARCHAR(40),
  last_reader TEXT,
  last_read_date_time TIMESTAMP NOT NULL,
  origin TEXT,
  mailing_list TEXT
);

CREATE TABLE IF NOT EXISTS online_task (
  id INTEGER PRIMARY KEY,
  category INTEGER NOT NULL,
  priority INTEGER NOT NULL,
  parameters VARCHAR(200),
  tries INTEGER NOT NULL DEFAULT 0
);

CREATE TABLE IF NOT EXISTS persistant_data (
  name TEXT PRIMARY KEY,
  value TEXT
);

CREATE TABLE IF NOT EXISTS geo_track (
  id INTEGER PRIMARY KEY,
  registration_id INTEGER NOT NULL,
  timestamp TIMESTAMP,
  latitude DOUBLE PRECISION,
  longitude DOUBLE PRECISION,
  altitude DOUBLE PRECISION,
  speed DOUBLE PRECISION,
  type_of_fix INTEGER,
  satellites INTEGER,
  hdop DOUBLE PRECISION,
  accuracy DOUBLE PRECISION,
  CONSTRAINT Rel_46 FOREIGN KEY (registration_id) REFERENCES registration (id)
);

CREATE TABLE IF NOT EXISTS add_info (
  id INTEGER PRIMARY KEY,
  processing_id INTEGER,
  ref_id VARCHAR(200),
  geopos TEXT,
  signer_name VARCHAR(200),
  signature_data TEXT,
  mileage DOUBLE PRECISION,
  total_fuel_used DOUBLE PRECISION,
  co_signer_list TEXT,
  signer_type VARCHAR(200),
  signer_legitimation_no TEXT,
  signer_of_packing_exchange TEXT,
  anonymous TEXT,
  total_gas_used DOUBLE PRECISION,
  json_obj TEXT,
  gps_track_distance DOUBLE PRECISION,
  CONSTRAINT Rel_52 FOREIGN KEY (processing_id) REFERENCES processing (id)
);

CREATE TABLE IF NOT EXISTS master_data (
  id INTEGER PRIMARY KEY,
  version VARCHAR(40),
  content TEXT,
  planned_activation_date TIMESTAMP,
  activation_date TIMESTAMP,
  active BOOLEAN DEFAULT 0,
  md_type VARCHAR(40),
  software_version VARCHAR(40)
);

CREATE TABLE IF NOT EXISTS loading_unit (
  id INTEGER PRIMARY KEY,
  equipment_id VARCHAR(200),
  addr_id VARCHAR(200),
  trq_type VARCHAR(20),
  swapbody_position VARCHAR(200),
  current_status VARCHAR(20),
  current_status_valid_time TIMESTAMP,
  remark VARCHAR(200),
  parking_position VARCHAR(200),
  info_text_list TEXT,
  action TEXT,
  seal_list TEXT,
  equipment_list TEXT,
  checkpoint VARCHAR(200),
  origin TEXT,
  send_state INTEGER,
  date_time TIMESTAMP,
  images TEXT,
  geopos TEXT,
  task_ids_pro TEXT,
  task_ids_job TEXT,
  addr TEXT,
  owner_branch VARCHAR(25),
  owner_addr TEXT,
  json_obj TEXT,
  current_state INTEGER
);

CREATE TABLE IF NOT EXISTS md_anonymous (
  type VARCHAR(40) NOT NULL,
  id VARCHAR(40) NOT NULL,
  update_date_time TIMESTAMP NOT NULL,
  content TEXT,
  PRIMARY KEY (type, id)
);

CREATE TABLE IF NOT EXISTS md_customer (
  id VARCHAR(40) PRIMARY KEY,
  update_date_time TIMESTAMP NOT NULL,
  name1 VARCHAR(200),
  name2 VARCHAR(200),
  name3 VARCHAR(200),
  street VARCHAR(200),
  street_number VARCHAR(200),
  city VARCHAR(200),
  postcode VARCHAR(200),
  country VARCHAR(200),
  phone_no VARCHAR(200),
  fax_no VARCHAR(200),
  email VARCHAR(200),
  contact_name VARCHAR(200),
  lift_required BOOLEAN NOT NULL DEFAULT 0,
  branch VARCHAR(200),
  json_obj TEXT,
  geo_fence TEXT
);

CREATE TABLE IF NOT EXISTS image_pool (
  id INTEGER PRIMARY KEY,
  date_time TIMESTAMP,
  image_id TEXT,
  series_id TEXT,
  content TEXT,
  json_obj TEXT
);
CREATE UNIQUE INDEX IF NOT EXISTS image_pool__image_id ON image_pool (image_id);

CREATE TABLE IF NOT EXISTS webservice_queue (
  id INTEGER PRIMARY KEY,
  task_type TEXT NOT NULL,
  parameters TEXT,
  send_tries INTEGER NOT NULL DEFAULT 0,
  unique_request_id TEXT
);

CREATE TABLE IF NOT EXISTS webservice_data (
  name TEXT PRIMARY KEY,
  value TEXT NOT NULL
);

CREATE TABLE IF NOT EXISTS md_address_data (
  addr_type VARCHAR(50) NOT NULL,
  addr_id VARCHAR(200) NOT NULL,
  update_date_time TIMESTAMP NOT NULL,
  name1 VARCHAR(200),
  name2 VARCHAR(200),
  name3 VARCHAR(200),
  street VARCHAR(200),
  street_number VARCHAR(200),
  city VARCHAR(200),
  postcode VARCHAR(200),
  country VARCHAR(200),
  phone_no VARCHAR(200),
  fax_no VARCHAR(200),
  email VARCHAR(200),
  contact_name VARCHAR(200),
  latitude DOUBLE PRECISION,
  longitude DOUBLE PRECISION,
  lift_required BOOLEAN NOT NULL DEFAULT 0,
  branch VARCHAR(200),
  order_code VARCHAR(50),
  enable_packing_account BOOLEAN NOT NULL DEFAULT 0,
  geo_fence TEXT,
  json_obj TEXT,
  PRIMARY KEY (addr_type, addr_id)
);

CREATE TABLE IF NOT EXISTS misc_item (
  id INTEGER PRIMARY KEY,
  ident VARCHAR(200),
  item_type VARCHAR(200),
  branch VARCHAR(200),
  label VARCHAR(200),
  current_status VARCHAR(20),
  current_status_valid_time TIMESTAMP,
  date_time TIMESTAMP,
  current_state INTEGER,
  checkpoint VARCHAR(200),
  state INTEGER,
  active BOOLEAN,
  send_state INTEGER,
  json_obj TEXT
);

INSERT INTO database_info (version, creation_date) VALUES (1090, strftime('%Y-%m-%dT%H:%M:%SZ', 'now'));
