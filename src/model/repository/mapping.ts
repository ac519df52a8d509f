import type { MappingTable } from '../../core/objectMapper';
import { geoTrackMappings } from './mapping/geoTrack';
import { masterDataMappings } from './mapping/masterData';
import { registrationMappings } from './mapping/registration';

/** How rows become records; `RepositoryMapper` gets it at start-up. */
export const mappings: MappingTable = { ...registrationMappings, ...masterDataMappings, ...geoTrackMappings };
