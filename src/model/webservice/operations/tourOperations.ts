/*
 * Builds the requests for tours and turns the answers into GroupageSet objects. Most methods
 * assemble `Reqdata`, pick an operation and pass both to `readTours`, which asks the client or, in
 * training mode, takes a sample; `readTourAnswer` then hands the host data to `groupageWs`. The
 * request for a device goes its own way, because one answer holds four sets. Nothing is stored
 * here: client, training data and mode come from `this`, so the methods must run on a WebService.
 */
import type { RequestDescription } from '../../../core/errors';
import { isTruthy, keep } from '../../../core/fields';
import { listOf, type OneOrMore } from '../../../core/oneOrMore';
import type { ComObject } from '../../data/comObject';
import type { GroupageSet } from '../../data/groupage/groupageSet';
import type { Registration } from '../../data/registrationRecord';
import { api } from '../api';
import type { HostGroupage } from '../groupageWs';
import { getBitMaskFromArray } from '../serverDefines';
import {
  type Checkpoints,
  hostCheckpoints,
  hostPlace,
  hostTomorrow,
  hostTransferFlags,
  isOrderData,
  type Sample,
  sampleTours,
  type TourAnswer,
  type TourOptions,
} from '../tourRequest';
import type { WebService } from '../webservice';

/** Changes since the device's last request. The first request returns all tours. */
export interface TourUpdate {
  /**
   * Read from `GroupageService` of the answer. The other three sets come from parts of their own
   * in the same answer.
   */
  update: GroupageSet;
  delete: GroupageSet;
  reroute: GroupageSet;
  statusSync: GroupageSet;
}

/**
 * Default for requests by addressee whose options name no states. `getBitMaskFromArray` turns the
 * names into the mask that is sent.
 */
const FINISHED_STATES = ['REROUTED', 'DELETED', 'TO_BE_DELETED', 'DONE'];

/** Marks packages that the driver picks up although they were not planned. */
function markAdHoc({ UnitElementList }: HostGroupage): void {
  // Changes the host data in place. Packages without `Status` or `AddInfoHost` stay unmarked. The
  // flags are copied into a new list: ['X'] becomes ['X', 'ADHOC'], and a missing list becomes
  // ['ADHOC'].
  for (const { Status } of UnitElementList ?? [])
    if (Status?.AddInfoHost) Status.AddInfoHost.FlagList = [...(Status.AddInfoHost.FlagList ?? []), 'ADHOC'];
}

/** Operations that return tours with their stops, consignments and packages. */
export const tours = {
  /**
   * Requests tours.
   *
   * @param sample replaces the answer in training mode; if it is missing, there are no tours
   */
  async readTours(
    operation: RequestDescription,
    Reqdata: object,
    sample?: Sample,
    isAdHoc = false,
  ): Promise<GroupageSet> {
    // Returns before the client is used, so training mode sends no request. `isAdHoc` has no
    // effect here.
    if (this._trainingMode) return this.readTourAnswer(sample?.(this.mdTrainingData)?.data?.Response);
    const { Response } = await this.client.request(operation, { Reqdata });
    // Must run before `readTourAnswer`, which reads the changed data. An answer that has only a
    // `ProcessList` gets no marks, since the empty object offers no packages.
    if (isAdHoc) markAdHoc(Response?.GroupageService ?? {});
    return this.readTourAnswer(Response);
  },

  /** @param answer null or missing if there are no tours */
  readTourAnswer(answer?: TourAnswer | null): Promise<GroupageSet> {
    const { GroupageService, ProcessList } = answer ?? {};
    // `GroupageService` wins if both are there. Otherwise the bare process list is wrapped in an
    // object of the same kind; without an answer, that list is undefined.
    return this.groupageWs.readGroupageData(GroupageService ?? { ProcessElementList: ProcessList });
  },

  /** @param isFull requests all tours, not only changes */
  async getGroupageData(
    isFull: boolean,
    deviceNo: string,
    checkpoints?: Checkpoints,
    isTourTransfer = false,
    options?: TourOptions | null,
    isForTomorrow = false,
  ): Promise<TourUpdate> {
    // Takes the interface name out, because it selects the service below and is not to be passed
    // on as a transfer flag.
    const { interface: name, ...flags } = options ?? {};
    // With order management, `isForTomorrow` and `checkpoints` are ignored; `IncludeImages` takes
    // their place.
    const Reqdata = {
      DeviceId: deviceNo,
      DataPreload: isFull,
      ...hostTransferFlags(isTourTransfer, flags),
      ...(name === 'OrderManagementProcessing'
        ? { IncludeImages: true }
        : { ...hostTomorrow(isForTomorrow), ...hostCheckpoints(checkpoints) }),
    };
    const operation = this.groupageWs.getServiceInterface(name, true).GetGroupageServiceForDevice;
    // Both branches give an object with the same four optional parts. A missing `Response` becomes
    // an empty object, so the reads below get undefined for their parts.
    const answer = this._trainingMode
      ? this.getSampleTourUpdate(isFull)
      : ((await this.client.request(operation, { Reqdata })).Response ?? {});
    // Reads the sets one after the other, because each of them keeps the page busy for a while.
    return {
      update: await this.groupageWs.readGroupageData(answer.GroupageService),
      delete: await this.groupageWs.readGroupageData(answer.GroupageServiceDelete),
      reroute: await this.groupageWs.readGroupageData(answer.GroupageServiceReroute),
      statusSync: await this.groupageWs.readGroupageData(answer.GroupageServiceStatusSync),
    };
  },

  // `isFull` changes only the first part; the other three use the same samples either way. A
  // missing sample gives undefined for its part.
  getSampleTourUpdate(isFull: boolean): Record<string, HostGroupage | undefined> {
    const { mdTrainingData: training } = this;
    return {
      GroupageService: (isFull ? training.getData() : training.getUpdateData())?.data?.Response
        ?.GroupageService,
      GroupageServiceDelete: training.getDeleteData()?.data?.Response?.GroupageService,
      GroupageServiceReroute: training.getRerouteData()?.data?.Response?.GroupageService,
      GroupageServiceStatusSync: training.getStatusSyncData()?.data?.Response?.GroupageService,
    };
  },

  /**
   * Returns the tours of an addressee, except finished ones. If the options name states, the tours in these states are
   * left out instead.
   */
  getGroupageDataForComObjAndCheckpoint(
    checkpoints: Checkpoints | undefined,
    isTourTransfer: boolean,
    registration: Registration | null | undefined,
    options?: TourOptions | null,
  ): Promise<GroupageSet> {
    const given = options ?? {};
    // Decides the addressee fields, the bit mask and the operation together. These must agree,
    // because the two kinds of operation get different requests.
    const isUsual = isOrderData(given);
    // Sent in the usual case only. `??` replaces just null and undefined with the finished states,
    // so a mask of 0 would be sent as it is.
    const states = getBitMaskFromArray(given.bitMaskForPreload);
    const Reqdata = {
      ...(isUsual
        ? {
            ComObj: this.hostRequestedAddressee(given, registration),
            BitOperator: 'BIT_AND',
            Operator: 'EQUALS_OR_ASSIGN',
          }
        : { ComObj: this._genWebServiceComObject(given.requestComObj) ?? {}, ...hostPlace(given) }),
      ...hostTransferFlags(isTourTransfer, given),
      ...hostCheckpoints(checkpoints),
      ...hostTomorrow(given.planningDate),
      ...(isUsual && { Bitmask: states ?? getBitMaskFromArray(FINISHED_STATES) }),
      Value: 0,
    };
    const operation = isUsual
      ? api.OrderData.GetGroupageServiceForComObjByState
      : this.groupageWs.getProcessingServiceInterface(given.interface).GetGroupageServiceForComObj;
    return this.readTours(operation, Reqdata, sampleTours);
  },

  /** Returns the whole tour of a package. */
  getGroupageDataForUnitRefIdLabelAndComObj(
    label: string,
    checkpoint?: Checkpoints,
    registration?: Registration | null,
    options?: TourOptions | null,
  ): Promise<GroupageSet> {
    // Sends one checkpoint at most: ['A', 'B'] gives 'A'. An empty list gives undefined, which is
    // not truthy, so the field is left out.
    const Reqdata = {
      RefIdLabel: label,
      ComObj: this.hostRequestedAddressee(options ?? {}, registration),
      ...keep(isTruthy, { Checkpoint: listOf(checkpoint || [])[0] }),
    };
    return this.readTours(api.OrderData.GetCompleteProcessForUnitRefIdLabelAndComObj, Reqdata, sampleTours);
  },

  // Chooses the addressee from options and registration, then converts it for the request. The
  // preload operations use it too, so a change here reaches them.
  hostRequestedAddressee(options: TourOptions, registration?: Registration | null) {
    return this._genWebServiceComObject(this.getServiceInterfaceComObj(options, registration, true));
  },

  getInventoryByConsigneeShipmentNo(numbers: OneOrMore<string>): Promise<GroupageSet> {
    const Reqdata = { ConsigneeShipmentNos: listOf(numbers) };
    return this.readTours(api.OrderData.GetInventoryByConsigneeShipmentNo, Reqdata, sampleTours);
  },

  getInventoryByRefIdLabel(labels: OneOrMore<string>): Promise<GroupageSet> {
    return this.readTours(
      api.OrderData.GetInventoryByRefIdLabel,
      { RefIdLabels: listOf(labels) },
      sampleTours,
    );
  },

  getInventoryListByComObjects({
    comObj,
    retoure = false,
  }: {
    comObj?: ComObject | null;
    retoure?: boolean;
  }): Promise<GroupageSet> {
    // Without `comObj`, the request still goes out with one list entry, but training mode returns
    // no tours because no sample is passed.
    const Reqdata = { ComObjects: [this._genWebServiceComObject(comObj, true)], RetourFlag: retoure };
    return this.readTours(api.OrderData.GetInventoryByComObjects, Reqdata, comObj ? sampleTours : undefined);
  },

  /** Returns a tour that the back-end creates from a template. */
  getCompleteRepOrder(
    templateId?: number | string | null,
    userName?: string | null,
    skipsRestrictions = false,
    delayInMinutes?: number | null,
  ): Promise<GroupageSet> {
    // `||` turns 0 as well as null into template 1. A delay of 0 and a false `skipsRestrictions`
    // are not truthy, so they are left out just like missing values.
    const Reqdata = {
      RepOrderData: { Id: templateId || 1 },
      ...keep(isTruthy, {
        DelayInMinutes: delayInMinutes,
        SkipDeviceUserRestrictions: skipsRestrictions,
        UserName: userName,
      }),
    };
    // No sample is passed, so training mode yields no tours.
    return this.readTours(api.OrderData.FillAndGenerateTemplateRepOrder, Reqdata);
  },
} satisfies ThisType<WebService>;
