import type { MappingTable } from '../../core/objectMapper';
import { addressMappings } from './mapping/addressColumns';
import { geoTrackMappings } from './mapping/geoTrackColumns';
import { itemMappings } from './mapping/itemColumns';
import { masterDataMappings } from './mapping/masterDataColumns';
import { messageMappings } from './mapping/messageColumns';
import { registrationMappings } from './mapping/registrationColumns';
import { statusMappings } from './mapping/statusColumns';
import { taskMappings } from './mapping/taskColumns';

/** The rules by which rows become records. `RepositoryMapper` gets them at the start of the app. */
export const mappings: MappingTable = {
  ...registrationMappings,
  ...masterDataMappings,
  ...geoTrackMappings,
  ...addressMappings,
  ...statusMappings,
  ...taskMappings,
  ...itemMappings,
  ...messageMappings,
};
