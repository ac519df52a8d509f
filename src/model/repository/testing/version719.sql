-- A database as the first migration expects it. Foreign keys stand where a migration once could have broken them.

CREATE TABLE con (id INTEGER PRIMARY KEY, ref_id VARCHAR(200));
CREATE TABLE pro (id INTEGER PRIMARY KEY, ref_id VARCHAR(200));
CREATE TABLE tra (id INTEGER PRIMARY KEY, ref_id VARCHAR(200));
CREATE TABLE job (id INTEGER PRIMARY KEY, ref_id VARCHAR(200));
CREATE TABLE uni (id INTEGER PRIMARY KEY, ref_id VARCHAR(200));

CREATE TABLE task_con (id INTEGER PRIMARY KEY, con_id INTEGER NOT NULL, task_ref_id VARCHAR(200));
CREATE TABLE task_pro (
  id INTEGER PRIMARY KEY, pro_id INTEGER NOT NULL, current_status_id INTEGER, merged_status_id INTEGER,
  target_status_id INTEGER, task_ref_id VARCHAR(200), ptask_ref_id VARCHAR(200), checkpoint VARCHAR(200)
);
CREATE TABLE task_tra (
  id INTEGER PRIMARY KEY, tra_id INTEGER NOT NULL, current_status_id INTEGER, merged_status_id INTEGER,
  target_status_id INTEGER, task_ref_id VARCHAR(200), ptask_ref_id VARCHAR(200), checkpoint VARCHAR(200)
);
CREATE TABLE task_job (
  id INTEGER PRIMARY KEY, job_id INTEGER NOT NULL, current_status_id INTEGER, merged_status_id INTEGER,
  target_status_id INTEGER, task_ref_id VARCHAR(200), ptask_ref_id VARCHAR(200), checkpoint VARCHAR(200)
);
CREATE TABLE task_uni (
  id INTEGER PRIMARY KEY, uni_id INTEGER NOT NULL, current_status_id INTEGER, merged_status_id INTEGER,
  target_status_id INTEGER, task_ref_id VARCHAR(200), ptask_ref_id VARCHAR(200), checkpoint VARCHAR(200)
);

CREATE TABLE rel_con_pro (
  id INTEGER PRIMARY KEY, task_pro_id INTEGER NOT NULL, task_con_id INTEGER NOT NULL, from_time TIMESTAMP,
  to_time TIMESTAMP
);
CREATE TABLE rel_pro_tra (
  id INTEGER PRIMARY KEY, task_tra_id INTEGER NOT NULL, task_pro_id INTEGER NOT NULL, from_time TIMESTAMP,
  to_time TIMESTAMP
);
CREATE TABLE rel_tra_job (
  id INTEGER PRIMARY KEY, task_job_id INTEGER NOT NULL, task_tra_id INTEGER NOT NULL, from_time TIMESTAMP,
  to_time TIMESTAMP
);
CREATE TABLE rel_job_uni (
  id INTEGER PRIMARY KEY, task_uni_id INTEGER NOT NULL, task_job_id INTEGER NOT NULL, from_time TIMESTAMP,
  to_time TIMESTAMP
);

CREATE TABLE status_con (id INTEGER PRIMARY KEY, processing_id INTEGER, task_id INTEGER NOT NULL);
CREATE TABLE status_pro (
  id INTEGER PRIMARY KEY, add_info_id INTEGER, processing_id INTEGER, task_id INTEGER NOT NULL, date_time TIMESTAMP,
  value VARCHAR(5), order_state INTEGER, ref_id_label VARCHAR(200), remark TEXT, json_obj TEXT, images TEXT
);
CREATE TABLE status_tra (
  id INTEGER PRIMARY KEY, add_info_id INTEGER, processing_id INTEGER, task_id INTEGER NOT NULL, date_time TIMESTAMP,
  value VARCHAR(5), order_state INTEGER, ref_id_label VARCHAR(200), remark TEXT, json_obj TEXT, images TEXT,
  stop_addr_id INTEGER, position_no INTEGER
);
CREATE TABLE status_job (
  id INTEGER PRIMARY KEY, add_info_id INTEGER, processing_id INTEGER, task_id INTEGER NOT NULL, date_time TIMESTAMP,
  value VARCHAR(5), order_state INTEGER, ref_id_label VARCHAR(200), remark TEXT, json_obj TEXT, images TEXT,
  addressee_addr_id INTEGER, dispatcher_addr_id INTEGER, freightpayer_addr_id INTEGER, unit_counter INTEGER,
  weight DOUBLE PRECISION, loading_meter DOUBLE PRECISION, volume DOUBLE PRECISION, storing_position DOUBLE PRECISION
);
CREATE TABLE status_uni (
  id INTEGER PRIMARY KEY, add_info_id INTEGER, processing_id INTEGER, task_id INTEGER NOT NULL, date_time TIMESTAMP,
  value VARCHAR(5), order_state INTEGER, ref_id_label VARCHAR(200), remark TEXT, json_obj TEXT, images TEXT
);

CREATE TABLE addr (
  id INTEGER PRIMARY KEY, addr_id VARCHAR(200), name1 VARCHAR(200), name2 VARCHAR(200), name3 VARCHAR(200),
  street VARCHAR(200), street_number VARCHAR(200), city VARCHAR(200), domicile VARCHAR(200), district VARCHAR(200),
  province VARCHAR(200), postcode VARCHAR(200), country VARCHAR(200), info_text VARCHAR(200), phone_no VARCHAR(200),
  fax_no VARCHAR(200), mobile_no VARCHAR(200), email VARCHAR(200), contact_name VARCHAR(200), matchcode VARCHAR(200),
  addr_type VARCHAR(200)
);
CREATE TABLE add_info (
  id INTEGER PRIMARY KEY, processing_id INTEGER, ref_id VARCHAR(200), geopos TEXT, signer_name VARCHAR(200),
  signature_data TEXT
);

CREATE TABLE md_vehicle (
  id INTEGER PRIMARY KEY, vehicle_no VARCHAR(40), vehicle_registration_no VARCHAR(13),
  vehicle_identification_no VARCHAR(17) NOT NULL
);
CREATE TABLE md_driver (id INTEGER PRIMARY KEY, driver_no VARCHAR(40), driver_card_no VARCHAR(16));
CREATE TABLE registration (
  id INTEGER PRIMARY KEY, md_vehicle_id INTEGER, md_driver_id INTEGER, deviceid INTEGER, comid TEXT,
  active BOOLEAN NOT NULL DEFAULT 0
);
CREATE TABLE processing (
  id INTEGER PRIMARY KEY, processing_ref_id VARCHAR(200), send_state INTEGER NOT NULL, registration_id INTEGER,
  FOREIGN KEY (registration_id) REFERENCES registration (id)
);
CREATE TABLE geo_track (
  id INTEGER PRIMARY KEY, registration_id INTEGER NOT NULL, timestamp TIMESTAMP, latitude DOUBLE PRECISION,
  longitude DOUBLE PRECISION, altitude DOUBLE PRECISION, speed DOUBLE PRECISION, type_of_fix INTEGER,
  satellites INTEGER, hdop DOUBLE PRECISION, accuracy DOUBLE PRECISION,
  FOREIGN KEY (registration_id) REFERENCES registration (id)
);

CREATE TABLE message (
  id INTEGER PRIMARY KEY, message_no VARCHAR(40), in_reply_to_no VARCHAR(40), message_thread_no VARCHAR(40),
  priority VARCHAR(40), date_time TIMESTAMP NOT NULL, subject VARCHAR(1000), msg_text TEXT, attachment_list TEXT,
  status_read_flag INTEGER, status_received_flag INTEGER, status_deleted_flag INTEGER,
  status_transmitted_flag INTEGER, status_date_time TIMESTAMP, entry_no VARCHAR(40), send_state INTEGER NOT NULL,
  sender_deviceid TEXT, sender_vehicle_no VARCHAR(40), sender_driver_no VARCHAR(40), sender_subcontractor VARCHAR(40),
  sender_branch VARCHAR(40), sender_tour VARCHAR(40), sender_order_planning_system VARCHAR(40),
  sender_user VARCHAR(40), sender_external_no VARCHAR(40)
);
CREATE TABLE status_message (id INTEGER PRIMARY KEY);
CREATE TABLE bluetooth_devices (mox_type VARCHAR(40) PRIMARY KEY, address VARCHAR(20), name VARCHAR(200));
CREATE TABLE tour (id INTEGER PRIMARY KEY, state INTEGER NOT NULL DEFAULT 0);
CREATE TABLE online_task (
  id INTEGER PRIMARY KEY, category INTEGER NOT NULL, priority INTEGER NOT NULL, parameters VARCHAR(200)
);
CREATE TABLE persistant_data (name TEXT PRIMARY KEY, value TEXT);
CREATE TABLE database_info (id INTEGER PRIMARY KEY, version INTEGER, creation_date TIMESTAMP);

INSERT INTO database_info (version) VALUES (719);
INSERT INTO persistant_data VALUES
  ('lastComId', 'T1'), ('theme', '{"value":"dark"}'), ('BREAK', '{"value":"BREAK","from":1}'),
  ('LOADING', '{"value":"LOADING","from":2}');
INSERT INTO md_vehicle VALUES (2, 'V2', 'AB 12', '');
INSERT INTO md_driver VALUES (3, 'D3', '');
INSERT INTO registration VALUES (4, 2, 3, 4711, 'T1', 1);
INSERT INTO processing VALUES (41, 'x', 150, 4);
INSERT INTO geo_track (registration_id, latitude) VALUES (4, 51.5);
INSERT INTO message (date_time, send_state) VALUES ('2015-01-01T00:00:00.000Z', 0);
