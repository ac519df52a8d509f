/*
 * Describes the way from the start of a check to its check list as a table of steps and links. The
 * result of a step selects its link: `every` takes the results that the links above it do not
 * name, and the target `result` means that the result is itself the id of the next step. The path
 * leads from the offline note through the vehicle data, the question about a changed vehicle and
 * the damage report to the status for the start. A check can leave it early, to be aborted, only
 * registered or signed without a list.
 */
import type { WorkflowSteps } from '../../../../core/workflowDefinition';
import { functionSteps, links, viewStep } from '../../../../core/workflowTable';
import { allowsCancel } from '../checkSettings';
import type { CheckModuleVm } from './members';

/**
 * `startLoadingCheck` sets `prevView` to the first page of a loading check, for example
 * `viewVehicleCheckList`. With that value the result is false, so going back from the damage
 * report leads to the cancel step and not to a vehicle page.
 */
const startsWithVehicleData = ({ prevView }: CheckModuleVm) => prevView === 'viewVehicleData';

/** The first part of a check, up to the check list: the vehicles and their earlier damages. */
export const opening: WorkflowSteps = {
  steps: [
    ...functionSteps<CheckModuleVm>({
      // The result is the id of the first page, but only the two menu pages are opened directly.
      // `viewVehicleCheckList` skips the vehicle data and continues with the damage report. Any
      // other id, such as `viewVehicleData`, starts the workflow for the vehicle data.
      initializeWf: (viewmodel) => viewmodel.initializeWf(),
      // Runs before `initializeWf`, so leaving the offline note with anything but `next` aborts
      // before the check is prepared.
      checkViewOfflineNotification: (viewmodel) => viewmodel.checkViewOfflineNotification(),
      // The flow continues with the vehicle data whatever this returns. What counts is the effect
      // of the choice on `vehicleCheck`.
      setRegistrationType: (viewmodel, _result, choice) => viewmodel.setRegistrationType(choice),
      // Part of a loop: after each settled vehicle this is asked again. If truck and trailer have
      // both changed, the question appears twice, and the flow goes on to `followVehicles` when
      // this no longer returns true.
      checkChangedVehicle: ({ vehicleCheck }) => vehicleCheck.hasChangedVehicle(),
      // The answer `prev` does not arrive here, because its link leads back to the vehicle data.
      // Of the others, `next` gives true and the rest give false.
      settleChangedVehicle: ({ vehicleCheck }, answer) =>
        vehicleCheck.settleChangedVehicle(answer === 'next'),
      // True means that the mileage is still needed, so the flow returns to the vehicle page. The
      // status lists are set up only after the entered vehicles have been applied.
      followVehicles: (viewmodel) => viewmodel.followVehicles(),
      // `withTrailer` is read when the step runs, because `initializeWf` may have set it to false.
      checkAndSetStatusLists: ({ vehicleCheck, withTrailer }) =>
        vehicleCheck.checkAndSetStatusList(withTrailer()),
      // `registerOnly` skips the list and continues with the operating hours, true leads to the
      // damage report, and `deny` shows a page and then aborts. Any other result, such as false,
      // goes straight to the signature.
      checkSettingsShowVehicleCheck: (viewmodel) => viewmodel.checkSettingsShowVehicleCheck(),
      // Defects from an unfinished check are shown, too.
      getDamageReport: async (viewmodel) => {
        // Must finish before the report is requested, because `getDamageReport` can fall back on
        // the damages that `vehicleCheck` already holds, and `isResumed` is read afterwards.
        await viewmodel.vehicleCheck.resumeUnfinished();
        // If the settings turn the report off, `getDamageReport` returns false. A resumed check
        // still gives true here, so its defects can be shown.
        return (await viewmodel.getDamageReport()) || viewmodel.vehicleCheck.isResumed;
      },
      // Just the text `no` hides the page, so a caller that leaves the parameter out gets it.
      // Without the page the check goes on to the status for the start.
      checkViewDamageReport: ({ callParams }) => callParams.viewDamageReport !== 'no',
      viewDamageReportCancel: allowsCancel,
      // Returns the id of the step to go to, which the link to `result` follows. `vehicleData`
      // runs the workflow for the vehicle data from its beginning.
      damageReportPrev: (viewmodel) =>
        startsWithVehicleData(viewmodel) ? 'vehicleData' : 'viewDamageReportCancel',
      // Differs from `damageReportPrev` in its target: `vehicleDataPrev` enters the same workflow
      // directly at the step `viewVehicleData`.
      damageReportPrevVehicleData: (viewmodel) =>
        startsWithVehicleData(viewmodel) ? 'vehicleDataPrev' : 'viewDamageReportCancel',
      // The result does not change the path, so a check without such a status continues as well.
      // If the step runs again after a successful save, `sendStartActivity` prevents a second one.
      setStartActivityStatus: (viewmodel) => viewmodel.setStartActivityStatus(),
    }),
    {
      id: 'checkViewDefaultListNote',
      type: 'functionStep',
      params: {
        // One default list is enough, but the setting must also ask for the note. `settings` is
        // taken out of the view model and called on its own, so it must work without `this`.
        func: ({ vehicleCheck, settings }: CheckModuleVm) =>
          (vehicleCheck.useTruckDefaultList() ||
            vehicleCheck.useTrailerDefaultList() ||
            vehicleCheck.useLoadingUnitDefaultList()) &&
          settings().showHintForDefaultList,
        report: ({ vehicleCheck }: CheckModuleVm) => ({
          values: [['useTruckDefaultList', vehicleCheck.useTruckDefaultList()]],
        }),
      },
      omitPush: true,
    },
    viewStep('viewOfflineNotification', 'modules/vehicleCheckConfirmView', {
      viewParams: {
        resultViewText: 'vehicleCheck.offlineNotification',
        resultViewTitle: 'vehicleCheck.offlineNotificationTitle',
        resultViewAddInfo: 'offlineNotification',
      },
    }),
    viewStep('viewVehicleCheckMenu', 'modules/menu', { settingsName: 'vehicleCheckMenu' }),
    viewStep('viewChooseRegistrationType', 'modules/menu', { settingsName: 'vehicleCheckMenu' }),
    { id: 'vehicleData', type: 'workflowStep', params: { workflow: 'vehicleDataWf' } },
    {
      id: 'vehicleDataPrev',
      type: 'workflowStep',
      params: { workflow: 'vehicleDataWf', workflowParams: { step: 'viewVehicleData' } },
    },
    viewStep<CheckModuleVm>('viewChangedVehicle', 'modules/resultViewQuestion', {
      viewParams: {
        resultViewTitle: 'vehicleCheck.vehicleData.title',
        // A function, because the changed vehicle is not known before the vehicle data has been
        // entered. When the loop asks a second time, the text has to name the other vehicle.
        resultViewText: (viewmodel) =>
          viewmodel.i18nTranslate('vehicleCheck.changedVehicle', {
            ...viewmodel.vehicleCheck.findChangedVehicle(),
          }),
      },
      omitPush: true,
    }),
    viewStep('viewDenyVehicleCheck', 'modules/resultView', {
      viewParams: {
        resultViewText: 'vehicleCheck.denyVehicleCheckText',
        resultViewTitle: 'vehicleCheck.denyVehicleCheckTitle',
      },
    }),
    viewStep('viewDamageReport', 'masterData/templates/vehicleCheck/checkDamageReportList', {
      viewParams: { allowCancel: allowsCancel },
      skipsFaultyPage: true,
    }),
    viewStep('viewDefaultListNote', 'modules/vehicleCheckConfirmView', {
      viewParams: {
        resultViewText: 'vehicleCheck.defaultListText',
        resultViewTitle: 'vehicleCheck.defaultListTitle',
        resultViewAddInfo: 'defaultList',
      },
    }),
  ],
  flow: links(
    ['start', 'every', 'checkViewOfflineNotification'],
    ['checkViewOfflineNotification', true, 'viewOfflineNotification'],
    ['checkViewOfflineNotification', 'every', 'initializeWf'],
    ['viewOfflineNotification', 'next', 'initializeWf'],
    ['viewOfflineNotification', 'every', 'finish', 'abort'],

    ['initializeWf', ['viewVehicleCheckMenu', 'viewChooseRegistrationType'], 'result'],
    ['initializeWf', 'viewVehicleCheckList', 'getDamageReport'],
    ['initializeWf', 'every', 'vehicleData'],
    ['viewChooseRegistrationType', 'setRegistrationType', 'setRegistrationType'],
    ['viewVehicleCheckMenu', ['prev', 'abort'], 'finish', 'abort'],
    ['viewChooseRegistrationType', 'every', 'finish', 'abort'],
    ['setRegistrationType', 'every', 'vehicleData'],
    ['viewVehicleCheckMenu', 'every', 'vehicleData'],

    [['vehicleData', 'vehicleDataPrev'], 'abort', 'setAbortActivityStatus'],
    [['vehicleData', 'vehicleDataPrev'], 'every', 'checkChangedVehicle'],
    ['checkChangedVehicle', true, 'viewChangedVehicle'],
    ['checkChangedVehicle', 'every', 'followVehicles'],
    ['viewChangedVehicle', 'prev', 'vehicleDataPrev'],
    ['viewChangedVehicle', 'every', 'settleChangedVehicle'],
    // Looks for another changed vehicle, because the trailer may have changed, too.
    ['settleChangedVehicle', 'every', 'checkChangedVehicle'],
    ['followVehicles', true, 'vehicleDataPrev'],
    ['followVehicles', 'every', 'checkAndSetStatusLists'],
    ['checkAndSetStatusLists', 'every', 'checkSettingsShowVehicleCheck'],
    ['checkSettingsShowVehicleCheck', 'registerOnly', 'checkViewConfirmOperatingHours'],
    ['checkSettingsShowVehicleCheck', true, 'getDamageReport'],
    ['checkSettingsShowVehicleCheck', 'deny', 'viewDenyVehicleCheck'],
    ['checkSettingsShowVehicleCheck', 'every', 'prepareDriverSignature'],
    ['viewDenyVehicleCheck', 'every', 'setAbortActivityStatus'],

    ['getDamageReport', true, 'checkViewDamageReport'],
    ['getDamageReport', 'every', 'setStartActivityStatus'],
    ['checkViewDamageReport', true, 'viewDamageReport'],
    ['checkViewDamageReport', 'every', 'setStartActivityStatus'],
    ['viewDamageReport', ['switchDamageReasonCode', 'switchDamageStatus'], 'result'],
    ['viewDamageReport', 'getRemarkResultList', 'savePrevResultAndDamageReportView'],
    ['viewDamageReport', 'getRemarkReasonCodeResultList', 'savePrevResultAndDamageReportViewRC'],
    ['viewDamageReport', 'abort', 'viewDamageReportCancel'],
    ['viewDamageReport', 'prev', 'damageReportPrev'],
    ['viewDamageReport', 'prevVehicleData', 'damageReportPrevVehicleData'],
    // A damage report that cannot be shown does not stop the check.
    ['viewDamageReport', 'every', 'setStartActivityStatus'],
    [['damageReportPrev', 'damageReportPrevVehicleData'], 'every', 'result'],
    ['viewDamageReportCancel', false, 'viewDamageReport'],
    ['viewDamageReportCancel', 'every', 'viewConfirmAbort'],

    ['setStartActivityStatus', 'every', 'checkViewDefaultListNote'],
    ['checkViewDefaultListNote', true, 'viewDefaultListNote'],
    ['checkViewDefaultListNote', 'every', 'viewVehicleCheckList'],
    ['viewDefaultListNote', 'every', 'viewVehicleCheckList'],
  ),
};
