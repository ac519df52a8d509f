import { type Observable, observable, pureComputed } from 'knockout';
import type { BaseVm } from '../../../../viewmodel/baseVm';
import { groupageEx } from '../../../groupageEx/groupageEx';

/** What the driver touched on a page: an item, a defect or a recorded status. */
// biome-ignore lint/suspicious/noExplicitAny: the operations of the check tell the kinds apart
export type Touched = any;

/** Where a running check stands. */
export const makeState = (viewmodel: BaseVm) => ({
  ...groupageEx(),
  /** The item or defect that the check list handed over last. */
  savedPrevResultAddInfo: observable<Touched>(''),
  /** The status that the result list or the damage report handed over last. */
  savedActiveStatusFromResultView: observable<Touched>(''),
  /** The button that started the entry of a remark or of photos. */
  savedResult: observable(''),
  showSigner: observable(true),
  showCoSigner: observable(false),
  showCoSignature: observable(false),
  /** The touched entry is a defect, not an item. */
  isReasonCode: observable<boolean | null>(false),
  /** There is no room for a signature beside the keyboard. */
  signatureEnabled: pureComputed(() => !viewmodel.keyboardVisible()),
  /** What came before the check list. */
  prevView: 'viewVehicleData',
  /** The list from which a remark or photos are edited. */
  prevResultList: '',
  withTrailer: observable(true),
  viewLoadingUnitNumber: observable<string | undefined>() as Observable<string | undefined>,
  sendStartActivity: observable(false),
  isOffline: observable(false),
});

/**
 * The view model of a module that runs a check. Its members are read from it each time: the entry of the vehicle data
 * replaces some of them.
 */
export type RunningCheck = BaseVm & ReturnType<typeof makeState>;
