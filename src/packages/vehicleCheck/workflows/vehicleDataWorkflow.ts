/*
 * Provides the page that a check starts with: vehicle, trailer and mileage, or a loading unit,
 * depending on the start view. `makeVehicleData` adds the members and the state of the page to the
 * view model, the step functions call them, and the flow chooses the next step by their results.
 * `initializeWf` has to run first, because it loads the remembered plates and decides which page
 * opens. Entries go to the registration and to the vehicle check. Lists that were narrowed to
 * vehicles nearby are widened again before the module finishes from the vehicle page.
 */
import { observable } from 'knockout';
import type { CallParams } from '../../../contracts/baseVm';
import { WebServiceError } from '../../../core/errors';
import { ignoreError } from '../../../core/ignoreError';
import type { ModuleDefinition } from '../../../core/workflowDefinition';
import { finalStep, functionSteps, links, type StepFunction, viewStep } from '../../../core/workflowTable';
import { isSamePlate, toPlate } from '../../../model/registration/vehicleNames';
import { runInBackground } from '../../../viewmodel/base/runInBackground';
import type { BaseVm } from '../../../viewmodel/baseVm';
import {
  ANSWER_TIMEOUT,
  allowsCancel,
  getPrevCheckListView,
  keepsOwnTrailer,
  startsWithMenu,
} from './checkSettings';
import { makeNewVehicles } from './newVehicles';
import { makeRememberedPlates } from './rememberedPlates';

/**
 * Builds the members that the module adds to the view model. `narrowed` stays private to these
 * functions, while the observables are returned for the page.
 */
const makeVehicleData = (viewmodel: BaseVm, callParams: CallParams) => {
  const { registration, vehicleCheck, software } = viewmodel;
  const plates = makeRememberedPlates(viewmodel);
  // Only the value 'no' hides the trailer. A missing parameter counts as a check with a trailer.
  const withTrailer = observable(callParams.trailer !== 'no');
  // Holds the text of the input field, beginning with the number already in the check.
  // `addLoadingUnit` copies it to the check only after it was found valid.
  const viewLoadingUnitNumber = observable<string | undefined>(vehicleCheck.loadingUnitNumber());
  /** Whether the lists show only the vehicles nearby. */
  const narrowed = { vehicle: false, trailer: false };

  // Narrows one list and returns true, or returns false if the list stays as it is. A loading
  // check needs neither list. A vehicle or trailer that is already registered is not searched for;
  // it is set for the list view instead.
  function startReduceMasterDataList(kind?: 'TRAILER'): boolean {
    if (vehicleCheck.vehicleCheckType() === 'LOADING_CHECK') return false;
    if (kind === 'TRAILER') {
      // This setting is a plain switch, unlike the one for vehicles below, which is a list.
      const isOn = viewmodel.getSettings('core.registration.trailer.reduceMasterDataList.reduce');
      if (!isOn || registration.registeredTrailerRegNo()) {
        registration.setTrailerForListView();
        return false;
      }
      registration.reduceMasterDataVehicleList('TRAILER');
      // Noted so that `stopReduceMasterDataList` resets only the lists that were narrowed here.
      narrowed.trailer = true;
      return true;
    }
    const ways = viewmodel.getSettings('core.registration.vehicle.reduceMasterDataList.reduce');
    // A missing or an empty list of ways both mean that the vehicles are not narrowed.
    if (!ways?.length || registration.registeredVehicleNo()) {
      registration.setVehicleForListView();
      return false;
    }
    registration.reduceMasterDataVehicleList();
    narrowed.vehicle = true;
    return true;
  }

  // Requests the vehicles from the back-end and narrows the lists afterwards, since narrowing
  // before the answer would work on old data. Nothing is requested if the settings show neither
  // list.
  async function fillLists(): Promise<void> {
    const { showMasterDataVehicleList, showMasterDataTrailerList } = registration;
    if (!showMasterDataVehicleList && !showMasterDataTrailerList) return;
    try {
      await software.requestVehicleMasterData(true);
    } catch (error) {
      // If the back-end cannot answer, the page stays usable, and the trailer is still set for its
      // list. Other errors are passed on to the caller.
      if (!(error instanceof WebServiceError)) throw error;
      if (showMasterDataTrailerList) registration.setTrailerForListView();
      return;
    }
    if (showMasterDataVehicleList) startReduceMasterDataList();
    if (showMasterDataTrailerList) startReduceMasterDataList('TRAILER');
  }

  // Offers a mileage and switches on its input. It is needed if either this page or the signature
  // page lets the driver edit the mileage, so it gives up only if both settings are 'no'.
  function prepareMileage(): void {
    const { vehicleData, vehicleCheckSignature } = viewmodel.settings();
    if (vehicleData.editMileage === 'no' && vehicleCheckSignature.editMileage === 'no') return;
    // It is enough that one of the two pages asks for the last mileage, because both work on the
    // same value.
    const isFromVehicle = [vehicleData, vehicleCheckSignature].some(
      ({ prefillMileage }) => prefillMileage === 'lastMileage',
    );
    // The vehicle's mileage is only known for the registered vehicle, so it is not offered for another one.
    const isOwn = !registration.registration.keepsVehicle() || registration.takeOwnVehicle();
    // If the vehicle reports no mileage, the last one that the driver entered stays.
    const known = isFromVehicle && isOwn && viewmodel.getInitialMilage();
    // `known` is false if no prefill is wanted or the vehicle is not the driver's own, and it can
    // be empty or 0 if nothing was reported. None of these replaces the remembered mileage.
    if (known) plates.offerMileage(known);
    vehicleCheck.editMileage(true);
  }

  return {
    ...plates,
    ...makeNewVehicles(viewmodel),
    savedPrevResultAddInfo: observable(''),
    savedResult: observable(''),
    prevView: 'viewVehicleData',
    viewLoadingUnitNumber,
    withTrailer,
    startReduceMasterDataList,

    // Prepares the page and returns the id of the view to open, which the flow matches. The
    // remembered plates are loaded first, because the steps after it read the vehicle number and
    // save the plates again.
    async initializeWf(): Promise<string> {
      await plates.loadRegNos();
      registration.registeredVehicleNo(registration.vehicleNo());
      await plates.saveRegNos(true);
      // A loading unit has no mileage and no vehicle lists, so this start leaves before they are
      // prepared.
      if (callParams.startView === 'viewLoadingUnitData') {
        // A scan gives the same next step as the "next" button: both lead to `addLoadingUnit`.
        const scan = { resolveStep: 'scandoneLoadingUnit', playAudio: true };
        viewmodel.addScannerEnableForWfSteps({ viewLoadingUnitData: scan });
        return 'viewLoadingUnitData';
      }
      prepareMileage();
      vehicleCheck.keepReadings();
      // Set a second time, because `prepareMileage` may have called `takeOwnVehicle` since the
      // first time.
      registration.registeredVehicleNo(registration.vehicleNo());
      // Not awaited, so the page opens at once and the lists fill later. A failure is ignored,
      // because the driver can still type a plate. With a menu at the start, the lists are not
      // requested here.
      if (!startsWithMenu(callParams)) fillLists().catch(ignoreError);
      return 'viewVehicleData';
    },

    // Can be called more than once: the flags are cleared, so a second call resets nothing. It
    // undoes a search only for a list that this module has narrowed, and leaves the other one
    // alone.
    stopReduceMasterDataList(): true {
      if (narrowed.vehicle) registration.resetSearchVehicles();
      if (narrowed.trailer) registration.resetSearchVehicles('TRAILER');
      narrowed.vehicle = false;
      narrowed.trailer = false;
      return true;
    },

    // Takes the number from a scan or, without one, from the input field. For example, with 'A1'
    // typed and 'B2' scanned, 'B2' replaces the text and is checked. If it is invalid, the check
    // keeps its old number, the field keeps 'B2', and the flow returns to the page.
    addLoadingUnit(): boolean {
      if (viewmodel.barcode()) viewLoadingUnitNumber(viewmodel.barcode());
      // The scan is cleared, because it would otherwise replace every number that the driver types later.
      viewmodel.barcode('');
      // The field is undefined until something was entered, so an empty text is checked then.
      const { valid, output } = viewmodel.checkScannerInput(viewLoadingUnitNumber() ?? '', 'loadingunit');
      // A rule of the settings may return no id.
      if (valid) vehicleCheck.loadingUnitNumber(output.id ?? viewLoadingUnitNumber());
      return valid;
    },

    getPrevCheckListView: () => getPrevCheckListView(viewmodel),
  };
};

type VehicleData = BaseVm & ReturnType<typeof makeVehicleData>;

/**
 * Gives the log record the number at the time of the report, as a list of name and value pairs.
 */
const reportVehicle = ({ registration }: BaseVm) => ({ values: [['vehicle', registration.vehicleNo()]] });
const reportTrailer = ({ registration }: BaseVm) => ({ values: [['trailer', registration.trailerNo()]] });
/**
 * Shared by the vehicle page and the loading unit page, so that both follow the same rule for
 * cancelling.
 */
const viewParams = { allowCancel: allowsCancel };

/** Steps whose log record also names the vehicle or the trailer. */
const reported: Record<string, StepFunction<BaseVm> | undefined> = {
  registerVehicle: reportVehicle,
  unregisterVehicle: reportVehicle,
  coupleTrailer: reportTrailer,
  decoupleTrailer: reportTrailer,
};

/**
 * Returns the function of a step that applies new entries. It calls `keepVehicles` first, because until then, only the
 * back-end can have changed the plates of the vehicles in the check.
 */
const applyingVehicles =
  (take: (viewmodel: VehicleData) => unknown) =>
  (viewmodel: VehicleData): unknown => {
    // The order matters: after `take`, the plates in the check could no longer be told apart from
    // the new entries.
    viewmodel.vehicleCheck.keepVehicles();
    return take(viewmodel);
  };

/**
 * Several ids share one function, such as `resetTrailer` and `resetTrailerVehicle`. The flow finds
 * the next step by the id, so a path needs its own step to continue differently: the first returns
 * to the page, the second goes on to `saveVehicleData`. Steps that change the vehicle or the
 * trailer are wrapped in `applyingVehicles`.
 */
const functions = functionSteps<VehicleData>({
  initializeWf: (viewmodel) => viewmodel.initializeWf(),
  setResultViewConfirmRegisterNewVehicle: (viewmodel) => viewmodel.setConfirmRegisterNewVehicleText(),
  setResultViewConfirmCoupleNewTrailer: (viewmodel) => viewmodel.setConfirmRegisterNewVehicleText('TRAILER'),
  // Asks the same question as the step above, but on the way out of the page, after the driver
  // pressed "next" instead of the button for coupling.
  setResultViewConfirmCoupleNewTrailerVehicle: (viewmodel) =>
    viewmodel.setConfirmRegisterNewVehicleText('TRAILER'),
  // The second argument selects the text for a trailer that is not allowed, where the driver gets
  // no choice.
  setResultViewDenyCoupleNewTrailer: (viewmodel) =>
    viewmodel.setConfirmRegisterNewVehicleText('TRAILER', true),
  setResultViewDenyCoupleNewTrailerVehicle: (viewmodel) =>
    viewmodel.setConfirmRegisterNewVehicleText('TRAILER', true),
  checkRegisterNewVehicle: (viewmodel) => viewmodel.checkRegisterNewVehicle(),
  checkCoupleNewTrailer: (viewmodel) => viewmodel.checkCoupleNewTrailer(),
  checkCoupleNewTrailerVehicleData: (viewmodel) => viewmodel.checkCoupleNewTrailerVehicleData(),
  // Coupling is reached both from the button on the page and from "next". The result of this step
  // names where to go on, so the two ways can part again here.
  getNextStepAfterCoupleNewTrailer: (viewmodel) => viewmodel.getNextStepAfterCoupleNewTrailer(),
  searchVehicles: ({ registration }) => registration.searchVehicles('TRUCK'),
  searchTrailer: ({ registration }) => registration.searchVehicles('TRAILER'),
  registerVehicle: applyingVehicles(({ registration }) => {
    // Without a typed plate, or with the one already registered, nothing is dropped and the
    // current vehicle number stays.
    const plate = toPlate(registration.vehicleRegNo());
    if (plate && !isSamePlate(plate, registration.registration.getVehicleRegNo())) {
      // Does the same as the OK button: uses a typed plate also as the number, and prefers it to a vehicle that a list
      // has offered.
      registration.dropOffers();
      // Looked up only after the offers were dropped. A vehicle that is still selected keeps its
      // own number; otherwise the typed plate serves as the number.
      if (!registration.selectedVehicle()) registration.vehicleNo(plate);
    }
    return registration.registerVehicleInTime(ANSWER_TIMEOUT);
  }),
  unregisterVehicle: applyingVehicles(({ registration }) => {
    // Not awaited, so a slow or failing back-end does not hold up the driver. The flow continues
    // with `decoupleTrailer`, so unregistering a vehicle also releases its trailer.
    registration.registration.resendIfFailed(registration.unregisterVehicle(true)).catch(ignoreError);
    return registration.setVehicleForListView();
  }),
  coupleTrailer: applyingVehicles((viewmodel) => {
    const { registration } = viewmodel;
    // The trailer is identified by its number only if the driver can edit that number and the
    // master data is checked. If one of the settings is off, the key is empty.
    const isByNumber =
      viewmodel.settings().vehicleData.editTrailerNo &&
      viewmodel.getSettings('core.masterData.checkVehicleMasterData');
    const key = isByNumber ? 'No' : '';
    // Decided before `setTrailer`, so a trailer that the check keeps for itself does not go
    // through the 'coupleTrailer' call.
    if (keepsOwnTrailer(viewmodel)) return registration.takeTrailer(key);
    return registration.setTrailer('coupleTrailer', key);
  }),
  decoupleTrailer: applyingVehicles(({ registration }) => registration.setTrailer('decoupleTrailer')),
  resetSearchVehicles: ({ registration }) => registration.resetSearchVehicles(),
  resetSearchTrailer: ({ registration }) => registration.resetSearchVehicles('TRAILER'),
  // Runs after the driver has confirmed a new vehicle, and before `registerVehicle`, which then
  // finds the selection.
  setSelectedVehicle: (viewmodel) => viewmodel.setSelectedVehicle(),
  setSelectedTrailer: (viewmodel) => viewmodel.setSelectedVehicle('TRAILER'),
  resetTrailer: (viewmodel) => viewmodel.resetTrailer(),
  resetTrailerVehicle: (viewmodel) => viewmodel.resetTrailer(),
  // The three steps with this function differ in how the module ends: this one and the one for
  // finishing end with 'prev', the one for aborting ends with 'abort'.
  stopReduceMasterDataList: (viewmodel) => viewmodel.stopReduceMasterDataList(),
  stopReduceMasterDataListForFinish: (viewmodel) => viewmodel.stopReduceMasterDataList(),
  stopReduceMasterDataListForAbort: (viewmodel) => viewmodel.stopReduceMasterDataList(),
  viewVehicleDataCheckCancel: allowsCancel,
  // True opens the question whether to abort. Without defects, there is nothing to lose and the
  // module ends at once.
  checkDefects: ({ vehicleCheck }) => vehicleCheck.hasFoundDefects(),
  saveRegNos: applyingVehicles((viewmodel) => viewmodel.saveRegNos()),
  saveVehicleData: ({ vehicleCheck }) => vehicleCheck.saveVehicleData(),
  // The sound plays in the background and its outcome does not matter: the flow goes on to
  // `addLoadingUnit` with any result, also with false if the setting is not 1.
  playScannerSound: (viewmodel) =>
    viewmodel.getSettings('core.scanner.audio.feedbackmode') === 1 &&
    runInBackground(viewmodel.playAudio('scanner')),
  // True finishes the module with 'loadingUnitAdded'. Otherwise the driver stays on the loading
  // unit page.
  addLoadingUnit: (viewmodel) => viewmodel.addLoadingUnit(),
}).map((step) => {
  // Adds the report to a copy of the step. Steps without an entry in `reported` are passed through
  // as they are, so an id there has to match a step id exactly.
  const report = reported[step.id];
  return report ? { ...step, params: { ...step.params, report } } : step;
});

/**
 * Questions with a choice: "next" accepts the new vehicle or trailer and selects it. Another
 * answer returns to the page for a vehicle, but resets a trailer first.
 */
const questions = [
  'viewConfirmRegisterNewVehicle',
  'viewConfirmCoupleNewTrailer',
  'viewConfirmCoupleNewTrailerVehicle',
].map((id) => viewStep(id, 'modules/confirm', { omitPush: true }));

/**
 * These pages only inform the driver. The flow does not look at the result, so there is one way on
 * from a refusal.
 */
const refusals = [
  'viewDenyRegisterVehicle',
  'viewDenyCoupleNewTrailer',
  'viewDenyCoupleNewTrailerVehicle',
].map((id) => viewStep(id, 'modules/resultView', { omitPush: true }));

/** The page on which the driver enters the vehicle, the trailer and the mileage, or the loading unit. */
export const vehicleData: ModuleDefinition = {
  extendViewmodel: makeVehicleData,
  // Leaving with "next" saves the plates, checks the trailer and couples it. Leaving with "prev"
  // or "abort" first asks whether cancelling is allowed, then looks for defects. Where a link
  // names 'result' as its target, the result of the step is itself the id of the next step, so
  // renaming such a step also affects the buttons of the page.
  defineWorkflow: () => ({
    steps: [
      ...functions,
      viewStep('viewVehicleData', 'modules/vehicleData', { viewParams }),
      viewStep('viewLoadingUnitData', 'modules/vehicleData', { viewParams }),
      ...questions,
      ...refusals,
      viewStep('viewConfirmAbort', 'modules/confirmAbort'),
      finalStep,
    ],
    flow: links(
      ['start', 'every', 'initializeWf'],
      ['initializeWf', 'viewLoadingUnitData', 'viewLoadingUnitData'],
      ['initializeWf', 'every', 'viewVehicleData'],
      [
        'viewVehicleData',
        ['searchVehicles', 'searchTrailer', 'resetSearchVehicles', 'resetSearchTrailer'],
        'result',
      ],
      ['viewVehicleData', ['unregisterVehicle', 'decoupleTrailer'], 'result'],
      ['viewVehicleData', 'registerVehicle', 'checkRegisterNewVehicle'],
      ['viewVehicleData', 'coupleTrailer', 'checkCoupleNewTrailer'],
      ['viewVehicleData', ['prev', 'abort'], 'viewVehicleDataCheckCancel'],
      ['viewVehicleData', 'scandone', 'playScannerSound'],
      ['viewVehicleData', 'next', 'saveRegNos'],
      ['viewVehicleData', 'every', 'stopReduceMasterDataListForFinish'],
      ['saveRegNos', 'every', 'checkCoupleNewTrailerVehicleData'],

      ['viewLoadingUnitData', ['scandoneLoadingUnit', 'next'], 'addLoadingUnit'],
      ['viewLoadingUnitData', 'every', 'checkDefects'],
      ['playScannerSound', 'every', 'addLoadingUnit'],
      ['addLoadingUnit', true, 'finish', 'loadingUnitAdded'],
      ['addLoadingUnit', 'every', 'prev:viewLoadingUnitData'],

      ['viewVehicleDataCheckCancel', false, 'viewVehicleData'],
      ['viewVehicleDataCheckCancel', 'every', 'checkDefects'],
      // If the driver has come back from the check list, defects would be lost. So a question is shown first.
      ['checkDefects', true, 'viewConfirmAbort'],
      ['checkDefects', 'every', 'stopReduceMasterDataListForAbort'],
      ['viewConfirmAbort', 'next', 'stopReduceMasterDataListForAbort'],
      ['viewConfirmAbort', 'every', 'prev'],
      ['stopReduceMasterDataListForFinish', 'every', 'finish', 'prev'],
      ['stopReduceMasterDataListForAbort', 'every', 'finish', 'abort'],
      ['saveVehicleData', 'every', 'stopReduceMasterDataList'],
      ['stopReduceMasterDataList', 'every', 'finish', 'prev'],

      ['checkRegisterNewVehicle', true, 'setResultViewConfirmRegisterNewVehicle'],
      ['checkRegisterNewVehicle', 'notAllowed', 'viewDenyRegisterVehicle'],
      ['checkRegisterNewVehicle', 'every', 'registerVehicle'],
      ['setResultViewConfirmRegisterNewVehicle', 'every', 'viewConfirmRegisterNewVehicle'],
      ['viewConfirmRegisterNewVehicle', 'next', 'setSelectedVehicle'],
      ['setSelectedVehicle', 'every', 'registerVehicle'],

      ['checkCoupleNewTrailer', true, 'setResultViewConfirmCoupleNewTrailer'],
      ['checkCoupleNewTrailer', 'notAllowed', 'setResultViewDenyCoupleNewTrailer'],
      ['checkCoupleNewTrailer', 'every', 'coupleTrailer'],
      ['setResultViewConfirmCoupleNewTrailer', 'every', 'viewConfirmCoupleNewTrailer'],
      ['setResultViewDenyCoupleNewTrailer', 'every', 'viewDenyCoupleNewTrailer'],
      ['viewConfirmCoupleNewTrailer', 'next', 'setSelectedTrailer'],
      ['viewConfirmCoupleNewTrailer', 'every', 'resetTrailer'],
      ['viewDenyCoupleNewTrailer', 'every', 'resetTrailer'],

      ['checkCoupleNewTrailerVehicleData', true, 'setResultViewConfirmCoupleNewTrailerVehicle'],
      ['checkCoupleNewTrailerVehicleData', 'notAllowed', 'setResultViewDenyCoupleNewTrailerVehicle'],
      ['checkCoupleNewTrailerVehicleData', 'every', 'coupleTrailer'],
      ['setResultViewConfirmCoupleNewTrailerVehicle', 'every', 'viewConfirmCoupleNewTrailerVehicle'],
      ['setResultViewDenyCoupleNewTrailerVehicle', 'every', 'viewDenyCoupleNewTrailerVehicle'],
      ['viewConfirmCoupleNewTrailerVehicle', 'next', 'setSelectedTrailer'],
      ['viewConfirmCoupleNewTrailerVehicle', 'every', 'resetTrailerVehicle'],
      ['resetTrailerVehicle', 'every', 'saveVehicleData'],
      ['viewDenyCoupleNewTrailerVehicle', 'every', 'saveVehicleData'],

      ['setSelectedTrailer', 'every', 'coupleTrailer'],
      ['coupleTrailer', 'every', 'getNextStepAfterCoupleNewTrailer'],
      ['getNextStepAfterCoupleNewTrailer', 'every', 'result'],
      ['unregisterVehicle', 'every', 'decoupleTrailer'],
      [
        [
          'searchVehicles',
          'searchTrailer',
          'resetSearchVehicles',
          'resetSearchTrailer',
          'viewConfirmRegisterNewVehicle',
          'viewDenyRegisterVehicle',
          'registerVehicle',
          'decoupleTrailer',
          'resetTrailer',
        ],
        'every',
        'prev:viewVehicleData',
      ],
    ),
  }),
};
