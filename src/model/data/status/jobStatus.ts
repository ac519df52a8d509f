/*
 * Holds what is planned and captured for a consignment and derives from it which entries the
 * driver still has to make. Fields with an underscore stay null until something is captured. The
 * setters of entries with an edit state store the value and recalculate that state, while the
 * getters of lists turn null into an empty list. For packing, payment and position info, the
 * target status of the task also influences the state. Changes that bypass the setters show in the
 * states only after the matching calc method or calcEditState has run. changesTo and clone work
 * through tables of member names, which have to grow with the class.
 */
import { type ChangeMap, findArrayChanges, findChanges, findNestedChanges } from '../../../core/changes';
import type { DateTime } from '../../../core/date';
import { EditState } from '../../utils/appConstants';
import { Address } from '../address';
import { ComObject } from '../comObject';
import { cloned, copied } from '../copy';
import { type Demand, editStateOf } from '../editStates';
import { lazy } from '../lazy';
import type { OpeningHours } from '../openingHours';
import type { Packing } from '../packing';
import type { PackingAccountTransaction } from '../packingAccountTransaction';
import type { Payment } from '../payment';
import type { PositionInfo } from '../positionInfo';
import { ReceiverRouting } from '../receiverRouting';
import type { SatisfactionRating } from '../satisfactionRating';
import { TrackingStatus } from '../trackingStatus';
import type { ChamberData } from './chamberData';
import type { PaymentSignature } from './paymentSignature';
import { addExtraService, type ExtraServiceEntry, withClonedMembers } from './processStatus';
import {
  BaseTaskStatus,
  type CustomerReference,
  cloneStatus,
  findByRecType,
  findCustomerRefIds,
  parseIfText,
  type TypedTime,
} from './taskStatus';

/** A window of time for a consignment. */
export interface AppointmentPeriod {
  dateTime1: DateTime | null;
  dateTime2: DateTime | null;
  text?: string | null;
}

export interface Appointment {
  /** Empty if the appointment applies to every checkpoint. */
  checkpoint: string;
  category?: string | null;
  /** "PERIOD" if the appointment has periods. Appointments with "INTERN" or "NOT_SPECIFIED" are ignored. */
  recType?: string | null;
  dateTime?: DateTime | null;
  text?: string | null;
  period?: AppointmentPeriod[] | null;
}

/**
 * All members are optional, so that JobStatus can hand out an empty object while nothing is
 * captured. The address and the remark each have an edit state of their own.
 */
export interface PackingExchangeAddInfo {
  address?: Address | null;
  remark?: string | null;
  processedCollected?: unknown;
}

/** Whether a receipt needs a signature and a signer at a checkpoint: "mandatory", "optional" or "none". */
export interface ReceiptMode {
  checkpoint: string;
  signatureRequired: string;
  signerRequired: string;
}

/**
 * Gives each appointment a new object, so that a change to the copy's entries leaves the original
 * alone. The periods need their own step because the spread would share the list. If `period` is
 * null or undefined, the second spread adds nothing and the value of the first one stays.
 */
const copyAppointments = (list: Appointment[]): Appointment[] =>
  list.map((entry) => ({ ...entry, ...(entry.period && { period: copied(entry.period) }) }));

/** The status of a consignment. */
export class JobStatus extends BaseTaskStatus {
  planningDate: DateTime | null = null;
  unitCounter: number | null = null;
  weight: number | null = null;
  cargoWeight: number | null = null;
  taraWeight: number | null = null;
  loadingMeter: number | null = null;
  volume: number | null = null;
  priority: number | null = null;
  storingPosition: number | null = null;
  processingSequence: unknown = null;
  editStateJobData: EditState = EditState.NO;
  _newAppointment: DateTime | null = null;
  editStateNewAppointment: EditState = EditState.NO;
  _waitingTimeFrom: DateTime | null = null;
  _waitingTimeTo: DateTime | null = null;
  editStateWaitingTime: EditState = EditState.NO;
  appointmentList: Appointment[] = [];
  dateList: TypedTime[] = [];
  timestampList: TypedTime[] = [];
  _positionInfo: PositionInfo[] | null = null;
  editStatePositionInfo: EditState = EditState.NO;
  @lazy(() => new Address()) dispatcher!: Address;
  @lazy(() => new Address()) addressee!: Address;
  processingAddress: Address | null = null;
  openingHoursAddressee: OpeningHours | null = null;
  openingHoursDispatcher: OpeningHours | null = null;
  @lazy(() => new Address()) freightPayer!: Address;
  freightTerms = { no: '', text: '' };
  taskSummary: object | null = null;
  @lazy(() => new Address()) dispatchPartner!: Address;
  @lazy(() => new Address()) receivingPartner!: Address;
  @lazy(() => new Address()) principalPartner!: Address;
  @lazy(() => new Address()) haulier!: Address;
  /**
   * null: nothing captured yet; an empty list: captured, but without entries. calcPackingState
   * counts the empty list as present, so the two must not be mixed up. Code that needs the
   * difference has to read this field, as the getter returns an empty list for both.
   */
  _packing: Packing[] | null = null;
  _packingExchangeAddInfo: PackingExchangeAddInfo | null = null;
  _packingAccountTransaction: PackingAccountTransaction[] | null = null;
  editStatePacking: EditState = EditState.NO;
  editStatePackingRemark: EditState = EditState.NO;
  editStatePackingAddress: EditState = EditState.NO;
  _payment: Payment[] | null = null;
  immediatePayer: PaymentSignature | null = null;
  chamberData: ChamberData[] = [];
  editStatePayment: EditState = EditState.NO;
  customerRefList: CustomerReference[] = [];
  _satisfactionRating: SatisfactionRating[] | null = null;
  editStateSatisfactionRating: EditState = EditState.NO;
  /** Rules by which a scanned code of the consignment is checked. */
  barcodeValidationRuleList: { match: string; output: { id: string } }[] = [];
  email = '';
  _receiverRouting: ReceiverRouting | null = null;
  chamber = '';
  chamberType = '';
  relation = '';
  desiredPositionNr: unknown = null;
  planningTimeOfDay: unknown = null;
  _trackingStatus: TrackingStatus | null = null;
  counterList: object[] = [];
  callData: object | null = null;
  _extraServices: ExtraServiceEntry[] | null = null;
  editStateExtraServices: EditState = EditState.NO;
  /** The addressee before a reroute. */
  @lazy(() => new ComObject()) originalComObj!: ComObject;
  storageLocation = '';
  transferData: Record<string, unknown> = {};
  temperatureZone = '';
  receiptModeList: ReceiptMode[] | null = null;
  authorizationCode = '';

  get newAppointment(): DateTime | null {
    return this._newAppointment;
  }

  /**
   * Takes text as well as a DateTime, because parseIfText converts the value before it is stored.
   */
  set newAppointment(value: DateTime | string | null | undefined) {
    this._newAppointment = parseIfText(value);
    this.calcNewAppointmentState();
  }

  get waitingTimeFrom(): DateTime | null {
    return this._waitingTimeFrom;
  }

  set waitingTimeFrom(value: DateTime | string | null | undefined) {
    this._waitingTimeFrom = parseIfText(value);
    this.calcWaitingTimeState();
  }

  get waitingTimeTo(): DateTime | null {
    return this._waitingTimeTo;
  }

  set waitingTimeTo(value: DateTime | string | null | undefined) {
    this._waitingTimeTo = parseIfText(value);
    this.calcWaitingTimeState();
  }

  /**
   * While nothing is captured, each call returns a new empty list. An entry pushed to that list is
   * lost; assign a whole list through the setter instead.
   */
  get positionInfo(): PositionInfo[] {
    return this._positionInfo ?? [];
  }

  /**
   * A value that is neither a list nor empty is ignored, and the old list and its state stay. null
   * and undefined reset the entry to "not captured". The setters of packing, payment, ratings and
   * extra services follow the same rule.
   */
  set positionInfo(list: PositionInfo[] | null | undefined) {
    if (list && !Array.isArray(list)) return;
    this._positionInfo = list ?? null;
    this.calcPositionInfoState();
  }

  get packing(): Packing[] {
    return this._packing ?? [];
  }

  set packing(list: Packing[] | null | undefined) {
    if (list && !Array.isArray(list)) return;
    this._packing = list ?? null;
    this.calcPackingState();
  }

  /**
   * The empty object for null is a new one on each call and isn't stored. Assign a complete object
   * to set a remark or an address for the first time.
   */
  get packingExchangeAddInfo(): PackingExchangeAddInfo {
    return this._packingExchangeAddInfo ?? {};
  }

  /**
   * One object carries two entries, so both states are recalculated. Changing a member of the
   * stored object later doesn't pass here and needs the two calc methods.
   */
  set packingExchangeAddInfo(info: PackingExchangeAddInfo | null | undefined) {
    this._packingExchangeAddInfo = info ?? null;
    this.calcPackingAddressState();
    this.calcPackingRemarkState();
  }

  get packingAccountTransaction(): PackingAccountTransaction[] {
    return this._packingAccountTransaction ?? [];
  }

  /**
   * Ignores values of the wrong type like the other list setters, but has no state to recalculate,
   * as the account transactions have no edit state in this class.
   */
  set packingAccountTransaction(list: PackingAccountTransaction[] | null | undefined) {
    if (!list || Array.isArray(list)) this._packingAccountTransaction = list ?? null;
  }

  get payment(): Payment[] {
    return this._payment ?? [];
  }

  set payment(list: Payment[] | null | undefined) {
    if (list && !Array.isArray(list)) return;
    this._payment = list ?? null;
    this.calcPaymentState();
  }

  get satisfactionRating(): SatisfactionRating[] {
    return this._satisfactionRating ?? [];
  }

  set satisfactionRating(list: SatisfactionRating[] | null | undefined) {
    if (list && !Array.isArray(list)) return;
    this._satisfactionRating = list ?? null;
    this.calcSatisfactionRatingState();
  }

  /**
   * Returns a new default object on each call while the field is null, so changes to it are lost
   * unless it is assigned back. The getter of trackingStatus works in the same way.
   */
  get receiverRouting(): ReceiverRouting {
    return this._receiverRouting ?? new ReceiverRouting();
  }

  set receiverRouting(routing: ReceiverRouting | null | undefined) {
    this._receiverRouting = routing ?? null;
  }

  get trackingStatus(): TrackingStatus {
    return this._trackingStatus ?? new TrackingStatus();
  }

  set trackingStatus(status: TrackingStatus | null | undefined) {
    this._trackingStatus = status ?? null;
  }

  get extraServices(): ExtraServiceEntry[] {
    return this._extraServices ?? [];
  }

  set extraServices(list: ExtraServiceEntry[] | null | undefined) {
    if (list && !Array.isArray(list)) return;
    this._extraServices = list ?? null;
    this.calcExtraServicesState();
  }

  /**
   * Asks for entries, not for capture: an empty list gives false here, although calcPackingState
   * counts it as present. calcPackingState calls this on the target to learn whether packing was
   * planned.
   */
  hasPackingData(): boolean {
    return this.packing.length > 0;
  }

  hasPaymentData(): boolean {
    return this.payment.length > 0;
  }

  countPacking(): { deliver: number; return: number } {
    // Missing amounts count as 0; without that, a single undefined would turn the sum into NaN.
    // Two entries with deliver 3 and return 1, and deliver 2 without a return, give { deliver: 5,
    // return: 1 }.
    const sum = (name: 'deliver' | 'return') =>
      this.packing.reduce((total, entry) => total + (entry[name] || 0), 0);
    return { deliver: sum('deliver'), return: sum('return') };
  }

  getPayment(recType: string): Payment | null {
    return findByRecType(this._payment, recType);
  }

  getDateTime(recType: string): TypedTime | null {
    return findByRecType(this.dateList, recType);
  }

  getTimestamp(recType: string): TypedTime | null {
    return findByRecType(this.timestampList, recType);
  }

  /**
   * Reads the field instead of the getter, which would create a default routing just for the
   * search. Without a routing, the search gets undefined instead of a list.
   */
  getReceiverRoutingRelationByRecType(recType: string): { recType: string; value: string } | null {
    return findByRecType(this._receiverRouting?.relationList, recType);
  }

  getCustomerRefId(recType: string, scannedOnly?: boolean): string[] {
    return findCustomerRefIds(this.customerRefList, recType, scannedOnly);
  }

  /**
   * Adds a reference, or replaces the references of the same kind.
   *
   * @param replace true: if there are references of this kind, the first one gets the id, and the others are deleted
   * @param single false: if `replace` is true and there are references of this kind, nothing changes
   */
  setCustomerRefId(recType: string, id: string, replace?: boolean, single?: boolean): void {
    const first = findByRecType(this.customerRefList, recType);
    // Without `replace`, the reference is appended even if the same kind or the same id is already
    // in the list. Entries added here are marked as not scanned.
    if (!replace || !first) {
      this.customerRefList.push({ recType, customerRefId: id, scan: false });
    } else if (single !== false) {
      // The first entry is changed in place and keeps its scan mark and its position.
      first.customerRefId = id;
      // Comparing with `first` by identity keeps exactly this entry of the kind. With the
      // references A:1, B:2 and A:3, setting A to 9 leaves A:9 and B:2. The result is a new array,
      // so a reference to the old list doesn't see the removal.
      this.customerRefList = this.customerRefList.filter(
        (entry) => entry === first || entry.recType !== recType,
      );
    }
  }

  /** Adds an extra service, if the status has a list of them. */
  setExtraServices(service: ExtraServiceEntry): void {
    // No state has to be recalculated, because a list that exists already counts as present, even
    // while it is empty.
    if (this._extraServices) addExtraService(this._extraServices, service);
  }

  /**
   * Goes through the setter, so that the type check and the edit state apply here too.
   */
  setSatisfactionRating(list: SatisfactionRating[] | null): void {
    this.satisfactionRating = list;
  }

  /**
   * Needed after changes that no setter sees, such as another target, other flags or a new entry
   * in timestampList. A new edit state of this class needs its calculation here.
   */
  override calcEditState(): void {
    super.calcEditState();
    this.calcDataEditState();
    this.calcPositionInfoState();
    this.calcPackingState();
    this.calcPackingAddressState();
    this.calcPackingRemarkState();
    this.calcPaymentState();
    this.calcNewAppointmentState();
    this.calcWaitingTimeState();
    this.calcExtraServicesState();
    this.calcSatisfactionRatingState();
  }

  calcDataEditState(): void {
    // These are plain fields without setters, so a new value shows in the state only after this
    // method has run.
    const values = [this.unitCounter, this.weight, this.loadingMeter, this.volume, this.storingPosition];
    // A value of 0 counts as present, since only null and undefined mean that nothing was entered.
    // One value or one customer reference is enough.
    const present = this.customerRefList.length > 0 || values.some((value) => value != null);
    this.editStateJobData = editStateOf(present, this.demand('dataEdit'));
  }

  calcPositionInfoState(): void {
    const state = editStateOf(this._positionInfo !== null, this.demand('posInfo'));
    // The flag of the target only turns an open demand into a mandatory one. It can't create a
    // demand where the state is NO, and it doesn't touch an entry that is already acquired.
    const isDemanded = state !== EditState.NO && state !== EditState.ACQUIRED;
    this.editStatePositionInfo =
      isDemanded && this.target?.hasFlag('CAPTURE_POSITION_INFO') ? EditState.MANDATORY : state;
  }

  /**
   * The planned packing of the target selects the demand, while the list of this status decides
   * whether the entry is present. Without a task or target, the rule for missing planned data
   * applies.
   */
  calcPackingState(): void {
    const demand = this.demandByData('packing', !!this.target?.hasPackingData());
    this.editStatePacking = editStateOf(this._packing !== null, demand);
  }

  /**
   * Address and remark have separate demands inside the packing flags, next to the demand for the
   * packing itself. They don't depend on planned data.
   */
  calcPackingAddressState(): void {
    const present = !!this._packingExchangeAddInfo?.address;
    this.editStatePackingAddress = editStateOf(present, this.master.flags?.packing?.address);
  }

  /**
   * An empty remark counts as not entered, unlike an empty packing list.
   */
  calcPackingRemarkState(): void {
    const present = !!this._packingExchangeAddInfo?.remark;
    this.editStatePackingRemark = editStateOf(present, this.master.flags?.packing?.remark);
  }

  calcPaymentState(): void {
    const demand = this.demandByData('payment', !!this.target?.hasPaymentData());
    this.editStatePayment = editStateOf(this._payment !== null, demand);
  }

  /**
   * Looks for the timestamp, not for the value of newAppointment. The entry has to be in
   * timestampList before the setter or calcEditState runs, or the state won't reflect it.
   */
  calcNewAppointmentState(): void {
    const present = this.getTimestamp('NEW_APPOINTMENT') !== null;
    this.editStateNewAppointment = editStateOf(present, this.demand('newAppointment'));
  }

  /**
   * One of the two timestamps is enough for the entry to count as present. As with the new
   * appointment, the times in the fields themselves aren't looked at.
   */
  calcWaitingTimeState(): void {
    const present =
      this.getTimestamp('WAITING_PERIOD_START') !== null || this.getTimestamp('WAITING_PERIOD_END') !== null;
    this.editStateWaitingTime = editStateOf(present, this.demand('waitingTime'));
  }

  calcExtraServicesState(): void {
    this.editStateExtraServices = editStateOf(this._extraServices !== null, this.demand('extraServices'));
  }

  calcSatisfactionRatingState(): void {
    const present = this._satisfactionRating !== null;
    this.editStateSatisfactionRating = editStateOf(present, this.demand('satisfactionRating'));
  }

  /**
   * Merges the changes of the base class with those of the three tables below. If two parts report
   * the same key, the later one wins, so a member should be in one table only. Extra services,
   * timestamps and packingExchangeAddInfo are in none of them.
   */
  override changesTo(other: this, prefix = ''): ChangeMap {
    return {
      ...super.changesTo(other, prefix),
      ...findChanges<JobStatus>(this, other, COMPARED_VALUES, prefix),
      ...findNestedChanges<JobStatus>(this, other, COMPARED_RECORDS, prefix),
      ...findArrayChanges<JobStatus>(this, other, COMPARED_LISTS, prefix),
    };
  }

  /**
   * Each member that holds an object or a list needs a rule that fits its content: `cloned` for
   * objects with a clone method, `copied` for plain records, and functions of their own for
   * records that contain further objects.
   */
  override clone(): this {
    return cloneStatus(this, {
      dispatcher: cloned,
      addressee: cloned,
      freightPayer: cloned,
      dispatchPartner: cloned,
      receivingPartner: cloned,
      principalPartner: cloned,
      haulier: cloned,
      originalComObj: cloned,
      processingAddress: cloned,
      openingHoursAddressee: cloned,
      openingHoursDispatcher: cloned,
      immediatePayer: cloned,
      receiverRouting: cloned,
      trackingStatus: cloned,
      chamberData: cloned,
      positionInfo: cloned,
      packing: cloned,
      packingAccountTransaction: cloned,
      payment: cloned,
      satisfactionRating: cloned,
      appointmentList: copyAppointments,
      dateList: copied,
      timestampList: copied,
      customerRefList: copied,
      barcodeValidationRuleList: copied,
      counterList: copied,
      extraServices: copied,
      receiptModeList: copied,
      freightTerms: copied,
      taskSummary: copied,
      packingExchangeAddInfo: withClonedMembers,
    });
  }

  /**
   * Extends the states of the base class by those declared here. A new edit state has to be added,
   * or the base class won't get to know it.
   */
  protected override editStates(): EditState[] {
    return [
      ...super.editStates(),
      this.editStateJobData,
      this.editStateNewAppointment,
      this.editStateWaitingTime,
      this.editStatePositionInfo,
      this.editStatePacking,
      this.editStatePackingRemark,
      this.editStatePackingAddress,
      this.editStatePayment,
      this.editStateExtraServices,
      this.editStateSatisfactionRating,
    ];
  }

  /**
   * The planned status to compare with; undefined as long as the status has no task or the task
   * has no target. Callers therefore use optional chaining.
   */
  private get target(): JobStatus | undefined {
    return this.task?.target as JobStatus | undefined;
  }

  /**
   * Returns whether an entry is mandatory or optional. This can depend on whether the back-end has planned data for the
   * entry.
   */
  private demandByData(flag: string, hasData: boolean): Demand | undefined {
    const demand = this.master.flags?.[flag];
    // The flag is either one demand for both cases or an object with a demand for each. If the
    // target has two packing entries, `data` is taken; with an empty list or no target, `noData`.
    // The optional chaining is needed because typeof null is 'object' too.
    return typeof demand === 'object' ? demand?.[hasData ? 'data' : 'noData'] : demand;
  }
}

/**
 * Members that are compared as a whole. The constants can stand below the class because changesTo
 * reads them only when it is called. receiverRouting and trackingStatus are read through their
 * getters, so null is compared as a default object.
 */
const COMPARED_VALUES = [
  'planningDate',
  'unitCounter',
  'weight',
  'loadingMeter',
  'volume',
  'priority',
  'originalComObj',
  'storingPosition',
  'processingSequence',
  'openingHoursAddressee',
  'openingHoursDispatcher',
  'freightTerms',
  'receiverRouting',
  'chamber',
  'taskSummary',
  'trackingStatus',
  'planningTimeOfDay',
  'storageLocation',
  'temperatureZone',
] as const;
/**
 * Addresses whose members are compared one by one, in contrast to the table above.
 */
const COMPARED_RECORDS = [
  'dispatcher',
  'addressee',
  'processingAddress',
  'freightPayer',
  'dispatchPartner',
  'receivingPartner',
  'principalPartner',
  'haulier',
] as const;
/**
 * Lists that are compared as arrays. positionInfo, packing, payment and satisfactionRating are
 * read through their getters, so "not captured" and "captured without entries" look the same here.
 */
const COMPARED_LISTS = [
  'appointmentList',
  'dateList',
  'positionInfo',
  'packing',
  'payment',
  'customerRefList',
  'satisfactionRating',
  'barcodeValidationRuleList',
  'receiptModeList',
] as const;
