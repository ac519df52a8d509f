import type { MappingTable } from '../../core/objectMapper';
import { addressMappings } from './mapping/address';
import { geoTrackMappings } from './mapping/geoTrack';
import { itemMappings } from './mapping/items';
import { masterDataMappings } from './mapping/masterData';
import { messageMappings } from './mapping/message';
import { registrationMappings } from './mapping/registration';
import { statusMappings } from './mapping/status';
import { taskMappings } from './mapping/tasks';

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
