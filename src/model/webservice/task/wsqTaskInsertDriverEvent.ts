import type { DateTime } from '../../../core/date';
import type { GeoPosition } from '../../data/geoPosition';
import type { Image } from '../../data/image';
import { api } from '../api';
import { driverEventRequest } from '../requests/archiveEntries';
import { createReportTaskClass, TaskType } from './wsqTask';

/** Sends an event that the driver adds to the tachograph archive, even in training mode. */
export class InsertDriverEventTask extends createReportTaskClass(
  TaskType.InsertDriverEvent,
  api.Ddd.InsertDriverEvent,
  'DriverEvents',
) {
  static report(...event: Parameters<typeof driverEventRequest>): InsertDriverEventTask {
    return new InsertDriverEventTask({ params: driverEventRequest(...event) });
  }

  /** Does the same as `report`, for other apps of the family, which pass the values in this order. */
  static create(
    type: string,
    description: string,
    shortDescription: string,
    text: string,
    timestamp: DateTime,
    driverNo: string,
    driverCardNumber: string,
    vehicleRegistrationNumber: string,
    commentText: string,
    photos?: readonly Image[] | null,
    position?: GeoPosition | null,
  ): InsertDriverEventTask {
    const descriptions = { type, description, shortDescription, text, timestamp };
    const event = { ...descriptions, driverNo, driverCardNumber, vehicleRegistrationNumber };
    return InsertDriverEventTask.report(event, commentText, photos, position);
  }

  override executeTrainingMode(): Promise<void> {
    return this.execute();
  }
}
