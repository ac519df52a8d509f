import { isTruthy, keep } from '../../core/fields';
import type { Fleet, Vehicle } from '../data/vehicle';
import { vehicleFields } from './mapping/registrationColumns';
import type { ColumnValues } from './queryBuilder';
import type { Repository } from './repository';
import { sql } from './sql';

/** The stored data of a trailer. */
export type Trailer = Pick<
  Vehicle,
  | 'dbId'
  | 'vehicleNo'
  | 'vehicleRegNo'
  | 'vehicleIdentNo'
  | 'vehicleType'
  | 'registrationType'
  | 'vehicleSubType'
>;

interface StoredVehicle extends Trailer {
  vehicleExternalNo: number;
  fleets?: Fleet[] | null;
}

export const vehicles = {
  /** Returns the stored trailers. The first trailer is the one that is coupled. */
  async loadTrailerData(): Promise<Trailer[]> {
    const rows = await this.select(sql`SELECT * FROM md_vehicle WHERE vehicle_type <> 'truck' ORDER BY id`);
    return rows.map((row) => {
      const trailer: Record<string, unknown> = { dbId: row.id };
      for (const [column, field] of Object.entries(vehicleFields)) trailer[field] = row[column] || '';
      return trailer as unknown as Trailer;
    });
  },

  /**
   * Changes a stored vehicle. Empty texts do not replace stored ones. Without a row id, this changes the vehicle of the
   * active registration if it has the given number, or adds a trailer.
   *
   * @returns the row id, or 0 if there was nothing to change
   */
  async storeVehicle(vehicle: StoredVehicle): Promise<number> {
    const { dbId, vehicleNo, vehicleType, vehicleExternalNo, fleets } = vehicle;
    const columns: ColumnValues = {
      ...keep(isTruthy, {
        vehicle_no: vehicleNo,
        vehicle_registration_no: vehicle.vehicleRegNo,
        vehicle_identification_no: vehicle.vehicleIdentNo,
        vehicle_type: vehicleType,
        registration_type: vehicle.registrationType,
        vehicle_sub_type: vehicle.vehicleSubType,
      }),
      json_obj: JSON.stringify(keep(isTruthy, { vehicleExternalNo, fleets })),
    };
    if (vehicleType === 'trailer') columns.vehicle_identification_no = '';

    if (!dbId && vehicleType === 'trailer') {
      const [{ insertId = 0 }] = await this.write(this.qb.insertIntoTable('md_vehicle', columns));
      return insertId;
    }
    const isMeant = dbId
      ? sql`id = ${dbId}`
      : sql`vehicle_no = ${vehicleNo} AND id IN (SELECT md_vehicle_id FROM registration WHERE active = 1)`;
    const [found] = await this.write(
      sql`SELECT id FROM md_vehicle WHERE ${isMeant}`,
      this.qb.updateTable('md_vehicle', columns, isMeant),
    );
    return dbId || Number(found.rows[0]?.id ?? 0);
  },

  /** Does the same as `storeVehicle`, for other apps of the family, which pass the values in this order. */
  saveVehicleData(
    dbId: number,
    vehicleNo: string,
    vehicleRegNo: string,
    vehicleIdentNo: string,
    vehicleExternalNo: number,
    vehicleType: string,
    registrationType: string,
    vehicleSubType: string,
    fleets?: Fleet[] | null,
  ): Promise<number> {
    const numbers = { dbId, vehicleNo, vehicleRegNo, vehicleIdentNo, vehicleExternalNo };
    return this.storeVehicle({ ...numbers, vehicleType, registrationType, vehicleSubType, fleets });
  },

  async deleteTrailerData(dbId: number): Promise<void> {
    await this.write(sql`DELETE FROM md_vehicle WHERE id = ${dbId}`);
  },
} satisfies ThisType<Repository>;
