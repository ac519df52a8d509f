/*
 * Maps the columns of a recorded position to the nested `coord` and `quality` parts of a record;
 * `geoPosition` expects them with a prefix, so `geo__speed` goes to `coord.speed`.
 */
import { type MappingTable, toRecord } from '../../../core/objectMapper';
import type { ColumnFields } from '../columnFields';

export const trackPointFields: ColumnFields = {
  timestamp: 'coord.datetime',
  latitude: 'coord.latitude',
  longitude: 'coord.longitude',
  altitude: 'coord.altitude',
  speed: 'coord.speed',
  type_of_fix: 'quality.typeOfFix',
  satellites: 'quality.nrOfSatellites',
  hdop: 'quality.hdop',
  accuracy: 'quality.accuracyInMeters',
};

export const geoTrackMappings: MappingTable = {
  geoPosition: { setValues: { geo__id: 'root.dbId', ...toRecord(trackPointFields, 'geo__') } },
};
