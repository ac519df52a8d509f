import type { MappingTable } from '../../core/objectMapper';
import { addressMappings } from './mapping/address';
import { goodsMappings } from './mapping/goods';
import { itemMappings } from './mapping/items';
import { masterDataMappings } from './mapping/masterData';
import { messageMappings } from './mapping/message';
import { registrationMappings } from './mapping/registration';
import { tachoArchiveMappings } from './mapping/tachoArchive';
import { taskDetailMappings } from './mapping/taskDetails';
import { taskMappings } from './mapping/tasks';
import { transactionMappings } from './mapping/transactions';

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
