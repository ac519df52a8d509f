import { moment } from '../../core/date';
import { isTruthy, keep } from '../../core/fields';
import type { ComObject } from '../data/comObject';
import type { Driver } from '../data/driver';
import { Registration } from '../data/registrationRecord';
import type { Vehicle } from '../data/vehicle';
import { RegistrationType } from '../utils/appConstants';
import { toColumns } from './columnFields';
import { jsonObjects } from './jsonObjects';
import { savePersistantSql } from './keyValueData';
import { driverFields, registrationFields, vehicleFields } from './mapping/registrationColumns';
import type { ColumnValues } from './queryBuilder';
import type { Repository } from './repository';
import { joinSql, rawSql, type Sql, sql } from './sql';

/** The registration types with which the box identifies drivers by their card. */
const BOX_TYPES: string[] = [RegistrationType.DRAVIK, RegistrationType.DRAVIK_GPS];
/** The columns that identify a vehicle. */
const VEHICLE_KEY = ['vehicle_no', 'vehicle_registration_no', 'vehicle_identification_no', 'vehicle_type'];

/** Condition that a row has the number of the driver. An empty number matches no row. */
const hasDriverNo = ({ driverNo }: Driver) => sql`driver_no = ${driverNo || null}`;

/** Condition that a row has the card of the driver. "null" stands for a card without a number, which matches no row. */
const hasDriverCard = ({ driverCardNo }: Driver) =>
  sql`driver_card_no = ${driverCardNo === 'null' ? null : driverCardNo || null}`;

/**
 * Condition that a row belongs to the driver. The card is only compared if the driver has no number, because a record
 * may still have the card of the former driver.
 */
const isDriver = (driver: Driver) => (driver.driverNo ? hasDriverNo(driver) : hasDriverCard(driver));

const findDriver = (driver: Driver) => sql`SELECT MAX(id) FROM md_driver WHERE ${isDriver(driver)}`;

const driverColumns = (driver: Driver): ColumnValues => ({
  ...toColumns(driverFields, driver),
  json_obj: jsonObjects._generateDriverJsonObj(driver),
});

const vehicleColumns = (vehicle: Vehicle): ColumnValues => ({
  ...toColumns(vehicleFields, vehicle),
  json_obj: jsonObjects._generateVehicleJsonObj(vehicle),
});

const isVehicle = (columns: ColumnValues): Sql =>
  joinSql(
    VEHICLE_KEY.map((column) => sql`${rawSql(column)} IS ${columns[column]}`),
    ' AND ',
  );

const comObjectText = (comObject?: ComObject) => JSON.stringify(comObject?.valid ? comObject : {});

const registrationColumns = (registration: Registration): ColumnValues => ({
  ...toColumns(registrationFields, registration, ''),
  com_obj: comObjectText(registration.comObj),
  hub_com_obj: comObjectText(registration.hubComObj),
  reroute_com_obj: comObjectText(registration.rerouteComObj),
  add_info: JSON.stringify(registration.registrationAddInfo ?? {}),
});

interface RowIds {
  id: number;
  md_driver_id: number | null;
  md_co_driver_id: number | null;
  md_vehicle_id: number | null;
}

export const registrations = {
  /**
   * Stores a new registration, which becomes the only active one. The registration, its drivers and its vehicle get
   * their row ids. Everything is read from the record when this is called, so several saves take effect in the order of
   * their calls.
   *
   * @returns the row id of this registration; the record may already have a later one
   */
  async saveRegistration(registration: Registration): Promise<number> {
    const { driver, coDriver, vehicle } = registration;
    vehicle.vehicleType = 'truck';
    const hasCoDriver = this.mdSettings.getSettings('core.registration.coDriver.enable') !== 'no';
    const newDrivers = (hasCoDriver ? [driver, coDriver] : [driver]).filter(({ driverNo }) => driverNo);
    const truck = vehicleColumns(vehicle);
    const findTruck = sql`SELECT MIN(id) FROM md_vehicle WHERE ${isVehicle(truck)}`;
    const presets = keep(isTruthy, {
      lastTourNo: registration.tourNo,
      lastVehicleNoForPreset: vehicle.vehicleNo,
      lastDriverNoForPreset: driver.driverNo,
    });

    const results = await this.write(
      ...newDrivers.map((person) =>
        this.qb.insertIfMissing('md_driver', driverColumns(person), isDriver(person)),
      ),
      this.qb.insertIfMissing('md_vehicle', truck, isVehicle(truck)),
      this.qb.updateTable('md_vehicle', truck, sql`id = (${findTruck})`),
      sql`UPDATE registration SET active = 0`,
      this.qb.insertIntoTable('registration', {
        ...registrationColumns(registration),
        deviceid: registration.deviceId,
        md_driver_id: findDriver(driver),
        md_co_driver_id: hasCoDriver ? findDriver(coDriver) : null,
        md_vehicle_id: findTruck,
        active: 1,
        date_time: moment().toISOString(),
      }),
      ...Object.entries(presets).map(([name, number]) => savePersistantSql(name, number)),
      sql`SELECT id, md_driver_id, md_co_driver_id, md_vehicle_id FROM registration WHERE active = 1`,
    );
    const ids = results[results.length - 1].rows[0] as unknown as RowIds;
    registration.dbId = ids.id;
    driver.dbId = ids.md_driver_id ?? driver.dbId;
    coDriver.dbId = ids.md_co_driver_id ?? coDriver.dbId;
    vehicle.dbId = ids.md_vehicle_id ?? vehicle.dbId;
    return ids.id;
  },

  /**
   * Changes the active registration, except for its device, drivers and vehicle. The row is not searched by the
   * record's id, because the record keeps its former id while it is being saved.
   */
  async updateSavedRegistration(registration: Registration): Promise<void> {
    const columns = registrationColumns(registration);
    await this.write(this.qb.updateTable('registration', columns, sql`active = 1`));
  },

  /** Updates the row of a driver. A driver without a row is not added. */
  async updateMdDriverData(driver: Driver): Promise<void> {
    const isStored = BOX_TYPES.includes(driver.registrationType)
      ? hasDriverCard(driver)
      : hasDriverNo(driver);
    await this.write(this.qb.updateTable('md_driver', driverColumns(driver), isStored));
  },

  /** Returns the active registration, or an empty one. */
  async loadRegistration(): Promise<Registration> {
    const { columns, joins } = this.qb.createRegistrationQuery('registration', 'reg');
    const [row] = await this.select(
      sql`SELECT ${columns} FROM registration ${joins} WHERE registration.active = 1`,
    );
    return this.objectMapper.map(row, new Registration(), 'registration', 'reg__');
  },
} satisfies ThisType<Repository>;
