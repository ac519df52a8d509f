import { type Observable, observable, observableArray, pureComputed } from 'knockout';
import { applyMixin } from '../core/applyMixin';
import { type DateTime, moment } from '../core/date';
import { type DelegatedMembers, delegateMembers } from '../core/delegateMembers';
import { Container } from '../core/dependencyInjection';
import type { LongTimer } from '../core/longTimer';
import { GroupageSet, type RemovalChecks } from '../model/data/groupage/groupageSet';
import type { SortCriteria } from '../model/data/groupage/sorting';
import type { Task } from '../model/data/groupage/taskTypes';
import type { LoadingUnit } from '../model/data/loadingUnit';
import type { Processing } from '../model/data/task/processing';
import type { Transaction } from '../model/data/task/transaction';
import type { UpdateLock } from '../model/tourData/updateLocks';
import { activeEntry } from './groupage/activeEntry';
import { addInfos } from './groupage/addInfos';
import { anonymous } from './groupage/anonymous';
import { appointmentTimes } from './groupage/appointmentTimes';
import { barcodes } from './groupage/barcodes';
import { boxValues } from './groupage/boxValues';
import { cancelling } from './groupage/cancelling';
import { chambers } from './groupage/chambers';
import { checkpoints } from './groupage/checkpoints';
import { consignmentNotes } from './groupage/consignmentNotes';
import { copying } from './groupage/copying';
import { customers } from './groupage/customers';
import { dangerousGoods } from './groupage/dangerousGoods';
import { dataSet, type ReadArguments } from './groupage/dataSet';
import { dates } from './groupage/dates';
import { deletion } from './groupage/deletion';
import { editList } from './groupage/editList';
import { enrichment } from './groupage/enrichment';
import { entries } from './groupage/entryDisplay';
import type { Entry } from './groupage/findSuccessor';
import type { GroupageParent } from './groupage/groupageParent';
import { delegatedMembers, GroupageServices } from './groupage/groupageServices';
import { inheritance } from './groupage/inheritance';
import { invisibleFilters } from './groupage/invisibleFilters';
import { itemActions } from './groupage/itemActions';
import { lists } from './groupage/lists';
import { masterData } from './groupage/masterDataLookups';
import { masterUnits } from './groupage/masterUnits';
import { followModelState, type ModelState } from './groupage/modelState';
import { newItemAddresses } from './groupage/newItemAddresses';
import { newItemLabels } from './groupage/newItemLabels';
import { newItems } from './groupage/newItems';
import { newRecords } from './groupage/newRecords';
import { onlineScan } from './groupage/onlineScan';
import { parentStatuses } from './groupage/parentStatuses';
import { processings } from './groupage/processings';
import { requests } from './groupage/requests';
import { routing } from './groupage/routing';
import { satisfaction } from './groupage/satisfaction';
import { type CollectedSigner, type LegitimationType, signers } from './groupage/signers';
import { statusPermission } from './groupage/statusPermission';
import { statusRules } from './groupage/statusRules';
import { statusSetting } from './groupage/statusSetting';
import { stopCounter } from './groupage/stopCounter';
import { stopOrder } from './groupage/stopOrder';
import { timeCapture } from './groupage/timeCapture';
import { timeEntry } from './groupage/timeEntry';
import { unknownCodes } from './groupage/unknownCodes';
import { updateLocks } from './groupage/updateLocks';

const operations = {
  ...activeEntry,
  ...addInfos,
  ...anonymous,
  ...appointmentTimes,
  ...barcodes,
  ...boxValues,
  ...cancelling,
  ...chambers,
  ...checkpoints,
  ...consignmentNotes,
  ...copying,
  ...customers,
  ...dangerousGoods,
  ...dataSet,
  ...dates,
  ...deletion,
  ...editList,
  ...enrichment,
  ...entries,
  ...parentStatuses,
  ...inheritance,
  ...invisibleFilters,
  ...itemActions,
  ...lists,
  ...masterData,
  ...masterUnits,
  ...newItems,
  ...newRecords,
  ...onlineScan,
  ...processings,
  ...unknownCodes,
  ...newItemAddresses,
  ...newItemLabels,
  ...requests,
  ...routing,
  ...satisfaction,
  ...signers,
  ...statusPermission,
  ...statusRules,
  ...statusSetting,
  ...stopCounter,
  ...stopOrder,
  ...timeCapture,
  ...timeEntry,
  ...updateLocks,
};
type Operations = typeof operations;

export { Meta } from './groupage/meta';

export interface GroupageVm
  extends Operations,
    ModelState,
    DelegatedMembers<GroupageServices, typeof delegatedMembers> {}

/**
 * The tours, stops, consignments and packages that a module works on, and the operations on them. Pages, settings and
 * workflows use its members by name. Each file in `groupage/` adds the members for one concern.
 */
export class GroupageVm extends GroupageServices {
  readonly data: Observable<GroupageSet>;
  /** The entry that the driver works on. `prevActiveData` is the one before it. */
  readonly activeData = observable<Entry | undefined>();
  readonly prevActiveData = observable<Entry | undefined>();
  readonly activeDataStatusRules = observable<unknown[]>([]);
  readonly routingInformationObject = observable<object | null>(null);
  /** Whether the page shows that some entries are hidden. */
  readonly reducedVisibilityIndicator = observable(false);
  readonly doneElementsHidden = observable<boolean | undefined>();
  /** The stops of the geofence that the vehicle has entered last. */
  readonly geofenceTraMatchCon = observableArray<Transaction>();

  readonly signature = observable('');
  readonly signatureLength = observable(0);
  readonly signerName = observable('');
  readonly signerAuthorizationCode = observable('');
  /** Translation key of the salutation. */
  readonly signerSalutation = observable('');
  readonly legitimationControlObject = {
    signerLegitimationId: observable(''),
    signerLegitimationType: observable<LegitimationType | null>(null),
    coSignerLegitimationId: observable(''),
    coSignerLegitimationType: observable<LegitimationType | null>(null),
  };
  /** The people who have signed so far. */
  signerList: CollectedSigner[] = [];

  /** The chamber of the vehicle into which the load is put. */
  readonly chamber: Observable<string>;
  readonly allowedChamberBarcodeTypes: Observable<string[]>;
  readonly lineCode = observable('');
  readonly loadingUnitDataSet = observableArray<LoadingUnit>();

  readonly manualDateCapture = observable(false);
  readonly manualTimeCapture = observable(false);
  readonly statusTimeChanged = observable(false);
  /** Dates and times as the driver types them, in the formats of the driver's language. */
  readonly arrivalDate = observable('');
  readonly arrivalTime = observable('');
  readonly departureDate = observable('');
  readonly departureTime = observable('');
  readonly statusDate = observable('');
  readonly statusTime = observable('');
  /** Whether the status time is complete and in the past. */
  readonly statusTimeValid = pureComputed(() => this.isPast(this.statusDate(), this.statusTime()));
  /** The arrival time that was captured last. Before that, an empty object. */
  dateTimeArrival: DateTime | object = {};

  /** Whether the driver has begun the work by scanning the stop. */
  startProcessingByStoppScan = false;
  /** The checkpoints at which the module works. */
  checkpointList: string[] = [];
  /** The update locks of the module. They are released when it is destroyed. */
  updateLocks: UpdateLock[] = [];

  listeningForUpdates = false;
  /** The processing of the module that has opened this one. */
  parentProcessingRef?: Processing;
  /** A processing from before a restart of the app, which `beginProcessing` continues. */
  resumeProcessingRef?: Processing;
  /** The open processing, to which the present work of the driver belongs. */
  processingRef?: Processing;
  /** The processing of the module while a child processing is open: `processingRef` is then the child. */
  topProcessingRef?: Processing;
  /** Resolves when the processing has ended. Undefined if it is not being ended. */
  _closing?: Promise<void>;

  /**
   * The arguments of each read that has added stored tours to the data. When the tours have changed, `_onDataUpdate`
   * repeats these reads.
   */
  _getDataArgs: ReadArguments[] = [];
  /** The tasks that were in the data before the first of these reads. */
  _givenTasks?: ReadonlySet<Task>;
  /** Filters for tasks that are not shown, by level. All sets of the module share this object. */
  readonly _invisibleFilterFunc: RemovalChecks = { pro: null, tra: null, job: null, uni: null };
  _itemInvisibleSupervisionTimer?: LongTimer;
  _sortCriterias?: SortCriteria;

  constructor(readonly baseVm: GroupageParent) {
    super();
    Container.fillInjectionsOf(this);
    const { callParams } = baseVm;
    this.parentProcessingRef = callParams.processingRef;
    this.resumeProcessingRef = callParams.resumeProcessingRef;
    delete callParams.processingRef;
    delete callParams.resumeProcessingRef;
    this.chamber = observable(callParams.chamber ?? '');
    this.allowedChamberBarcodeTypes = observableArray(callParams.allowedChamberBarcodeTypes ?? []);
    followModelState(this);

    const set = new GroupageSet();
    set.checkRemoval = this._invisibleFilterFunc;
    this.data = observable(set);
    this._holdData(set);
  }

  destroy(): void {
    this._releaseData();
    for (const lock of this.updateLocks) this.model.unlockUpdates(lock);
    this.model.unregisterForGroupageDataUpdate(this._onDataUpdate, this);
    this._itemInvisibleSupervisionTimer?.cancel();
    this._abortForgotten();
  }

  private isPast(date: string, time: string): boolean {
    const isValid = (text: string, format: string) => !!text && moment(text, format, true).isValid();
    return (
      isValid(date, 'L') &&
      isValid(time, 'LT') &&
      moment(`${date} ${time}`, 'L LT').isBefore(this.baseVm.currentDateTime())
    );
  }
}

applyMixin(GroupageVm.prototype, operations);
delegateMembers(GroupageVm, delegatedMembers);
