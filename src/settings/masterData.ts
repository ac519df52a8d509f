import dataDefinition from './masterData/dataDefinition.jsonc?raw';
import statusVehicleCheck from './masterData/statusVehicleCheck.jsonc?raw';
import cameraInfoHeader from './masterData/templates/cameraInfoHeader.html?raw';
import checkDamageReportList from './masterData/templates/checkDamageReportList.html?raw';
import checkList from './masterData/templates/checkList.html?raw';
import checkListEntries from './masterData/templates/checkListEntries.html?raw';
import checkListParts from './masterData/templates/checkListParts.html?raw';
import checkResultList from './masterData/templates/checkResultList.html?raw';
import confirmView from './masterData/templates/confirmView.html?raw';
import signatureVehicleCheck from './masterData/templates/signatureVehicleCheck.html?raw';

/** Master data that are part of the settings. `dataDefinition` and `statusVehicleCheck` are JSON with comments. */
export const masterData = () => ({
  /** View templates by group and name. */
  templates: {
    vehicleCheck: {
      checkList,
      checkListEntries,
      checkListParts,
      checkResultList,
      checkDamageReportList,
      confirmView,
    },
    signature: { signatureVehicleCheck },
    infoHeader: { cameraInfoHeader },
  },
  dataDefinition,
  statusVehicleCheck,
});
