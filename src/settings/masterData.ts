import dataDefinition from './masterData/dataDefinition.jsonc?raw';
import statusVehicleCheck from './masterData/statusVehicleCheck.jsonc?raw';

/** Master data that travel with the settings. The two texts are JSON with comments. */
export const masterData = {
  /** View templates by group and name. */
  templates: {},
  dataDefinition,
  statusVehicleCheck,
};
