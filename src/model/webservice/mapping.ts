import type { MappingTable } from '../../core/objectMapper';
import { addressMappings } from './mapping/addressMapping';
import { goodsMappings } from './mapping/goodsMapping';
import { itemMappings } from './mapping/itemMapping';
import { masterDataMappings } from './mapping/masterDataMapping';
import { messageMappings } from './mapping/messageMapping';
import { registrationMappings } from './mapping/registrationMapping';
import { tachoArchiveMappings } from './mapping/tachoArchiveMapping';
import { taskDetailMappings } from './mapping/taskDetailMapping';
import { taskMappings } from './mapping/taskMapping';
import { transactionMappings } from './mapping/transactionMapping';

/** Rules that convert the back-end's records to those of the app. `WebServiceMapper` gets them when the app starts. */
export const mappings: MappingTable = {
  ...addressMappings,
  ...registrationMappings,
  ...taskMappings,
  ...taskDetailMappings,
  ...goodsMappings,
  ...masterDataMappings,
  ...messageMappings,
  ...transactionMappings,
  ...itemMappings,
  ...tachoArchiveMappings,
};
