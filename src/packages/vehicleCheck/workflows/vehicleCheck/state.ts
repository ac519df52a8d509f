import { type Observable, observable, pureComputed } from 'knockout';
import type { BaseVm } from '../../../../viewmodel/baseVm';
import { groupageEx } from '../../../groupageEx/groupageEx';

/** The object that the driver touched on a page: an item, a position or a recorded status. */
// biome-ignore lint/suspicious/noExplicitAny: the operations of the check tell the kinds apart
export type Touched = any;

export const makeState = (viewmodel: BaseVm) => ({
  ...groupageEx(),
  /** The item or position that the driver touched last in the check list. */
  savedPrevResultAddInfo: observable<Touched>(''),
  /** The status that the driver touched last in the result list or in the damage report. */
  savedActiveStatusFromResultView: observable<Touched>(''),
  /** The result of the button with which the driver began to enter a remark or photos, such as "getRemark". */
  savedResult: observable(''),
  showSigner: observable(true),
  showCoSigner: observable(false),
  showCoSignature: observable(false),
  /** True if the touched entry is a position, not an item. */
  isReasonCode: observable<boolean | null>(false),
  /** False while the keyboard is open, because there is no room for a signature beside it. */
  signatureEnabled: pureComputed(() => !viewmodel.keyboardVisible()),
  /** The page before the check list. */
  prevView: 'viewVehicleData',
  /** The list from which a remark or photos are edited. */
  prevResultList: '',
  withTrailer: observable(true),
  viewLoadingUnitNumber: observable<string | undefined>() as Observable<string | undefined>,
  sendStartActivity: observable(false),
  isOffline: observable(false),
});

/**
 * The view model of a module that runs a check. Read the members of `makeState` from it each time, because the workflow
 * of the vehicle data replaces some of them.
 */
export type RunningCheck = BaseVm & ReturnType<typeof makeState>;
