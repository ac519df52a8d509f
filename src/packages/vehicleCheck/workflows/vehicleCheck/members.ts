/*
 * Puts together the object that a check adds to its view model: its state, the record of what the
 * driver last touched, and the opening and closing members. The parts share data through the view
 * model, not through each other. Where two parts have a member of the same name, the one spread
 * later wins.
 */
import type { CallParams } from '../../../../contracts/baseVm';
import type { BaseVm } from '../../../../viewmodel/baseVm';
import { getPrevCheckListView } from '../checkSettings';
import { makeClosingMembers } from './closingMembers';
import { makeOpeningMembers } from './openingMembers';
import { makeState, type RunningCheck, type Touched } from './state';

const makeTouching = (viewmodel: RunningCheck) => {
  const saveResultFromView = (entry: Touched, isReasonCode: boolean | null): true => {
    viewmodel.isReasonCode(isReasonCode);
    viewmodel.savedPrevResultAddInfo(entry);
    return true;
  };
  return {
    saveResultFromView,

    // Passes null for `isReasonCode`, so a value left by an earlier touch does not stay.
    saveResult(result: string, entry: Touched): void {
      viewmodel.savedResult(result);
      saveResultFromView(entry, null);
    },

    // An omitted argument keeps the value saved before.
    savePrevResultAndView(status?: Touched, view?: string): void {
      if (status) viewmodel.savedActiveStatusFromResultView(status);
      if (view) viewmodel.prevResultList = view;
    },

    /** Whether the driver touched an item, not one of its positions. */
    checkIsStatus: () => !viewmodel.savedPrevResultAddInfo()?.['.codeElement'],

    getPrevCheckListView: () => getPrevCheckListView(viewmodel),
    getPrevResultListView: () => viewmodel.prevResultList,
  };
};

/**
 * Both factories read `vehicleCheck` and `registration` as soon as they are called, so the view
 * model must already have them.
 */
const makeMembers = (viewmodel: RunningCheck, callParams: CallParams) => ({
  ...makeTouching(viewmodel),
  ...makeOpeningMembers(viewmodel, callParams),
  ...makeClosingMembers(viewmodel),
});

export type CheckModuleVm = RunningCheck & ReturnType<typeof makeMembers>;

/** The members that the workflow of a check adds to its view model. */
export const extendViewmodel = (viewmodel: BaseVm, callParams: CallParams): object => ({
  ...makeState(viewmodel),
  ...makeMembers(viewmodel as RunningCheck, callParams),
});
