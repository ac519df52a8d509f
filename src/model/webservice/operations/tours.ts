/*
 * Loads tours for a device, an addressee, a label or a template and returns them as GroupageSet
 * objects. A typical call collects its fields in `Reqdata`, chooses the operation and leaves the
 * rest to `readTours`, where training mode swaps the request for a sample. From there the data
 * runs through `readTourAnswer` to `groupageWs`. The update for a device bypasses this path, since
 * its answer has four parts to read. The methods share no state of their own and rely on a
 * WebService as `this`.
 */
import type { RequestDescription } from '../../../core/errors';
import { isSet, keep } from '../../../core/fields';
import { listOf, type OneOrMore } from '../../../core/oneOrMore';
import type { ComObject } from '../../data/comObject';
import type { GroupageSet } from '../../data/groupage/groupageSet';
import type { Registration } from '../../data/registration';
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

/** What has changed since the device asked last; at first, all there is. */
export interface TourUpdate {
  /**
   * Filled from `GroupageService`, while each of the other sets has its own part of the same
   * answer.
   */
  update: GroupageSet;
  delete: GroupageSet;
  reroute: GroupageSet;
  statusSync: GroupageSet;
}

/**
 * Sent as a bit mask when a usual request by addressee names no states of its own.
 */
const FINISHED_STATES = ['REROUTED', 'DELETED', 'TO_BE_DELETED', 'DONE'];

/** Marks packages that the driver takes up although nobody planned it. */
function markAdHoc({ UnitElementList }: HostGroupage): void {
  // Works directly on the answer from the host. A package needs both `Status` and `AddInfoHost` to
  // get the flag; others are passed over. Existing flags are kept: ['X'] becomes ['X', 'ADHOC'].
  for (const { Status } of UnitElementList ?? [])
    if (Status?.AddInfoHost) Status.AddInfoHost.FlagList = [...(Status.AddInfoHost.FlagList ?? []), 'ADHOC'];
}

/** The tours of a device or an addressee, with all that belongs to them. */
export const tours = {
  /** @param sample for training mode; without it there is nothing */
  async readTours(
    operation: RequestDescription,
    Reqdata: object,
    sample?: Sample,
    isAdHoc = false,
  ): Promise<GroupageSet> {
    // Training ends here, before any request and before the ad hoc marks. Without a sample the
    // answer is undefined, which `readTourAnswer` accepts.
    if (this._trainingMode) return this.readTourAnswer(sample?.(this.mdTrainingData)?.data?.Response);
    const { Response } = await this.client.request(operation, { Reqdata });
    // The marks must be in place before the next line reads the answer. Only packages under
    // `GroupageService` are reached, not those of a bare `ProcessList`.
    if (isAdHoc) markAdHoc(Response?.GroupageService ?? {});
    return this.readTourAnswer(Response);
  },

  /** @param answer null or missing where there are no tours */
  readTourAnswer(answer?: TourAnswer | null): Promise<GroupageSet> {
    const { GroupageService, ProcessList } = answer ?? {};
    // Some answers carry a plain list of processes instead of a `GroupageService`. Wrapping it
    // lets one reader handle both; if both are present, the list is ignored.
    return this.groupageWs.readGroupageData(GroupageService ?? { ProcessElementList: ProcessList });
  },

  /** @param isFull all tours, not only what has changed */
  async getGroupageData(
    isFull: boolean,
    deviceNo: string,
    checkpoints?: Checkpoints,
    isTourTransfer = false,
    options?: TourOptions | null,
    isForTomorrow = false,
  ): Promise<TourUpdate> {
    // The name chooses the service; only the remaining options are passed on as flags.
    const { interface: name, ...flags } = options ?? {};
    // Order management gets `IncludeImages` instead of the fields for tomorrow and the
    // checkpoints, so those two arguments have no effect there.
    const Reqdata = {
      DeviceId: deviceNo,
      DataPreload: isFull,
      ...hostTransferFlags(isTourTransfer, flags),
      ...(name === 'OrderManagementProcessing'
        ? { IncludeImages: true }
        : { ...hostTomorrow(isForTomorrow), ...hostCheckpoints(checkpoints) }),
    };
    const operation = this.groupageWs.getServiceInterface(name, true).GetGroupageServiceForDevice;
    // Sample and real answer have the same shape, so the reads below need no further test for
    // training mode. An absent `Response` counts as an answer without parts.
    const answer = this._trainingMode
      ? this.getSampleTourUpdate(isFull)
      : ((await this.client.request(operation, { Reqdata })).Response ?? {});
    // One after the other, since each takes the page its time.
    return {
      update: await this.groupageWs.readGroupageData(answer.GroupageService),
      delete: await this.groupageWs.readGroupageData(answer.GroupageServiceDelete),
      reroute: await this.groupageWs.readGroupageData(answer.GroupageServiceReroute),
      statusSync: await this.groupageWs.readGroupageData(answer.GroupageServiceStatusSync),
    };
  },

  // Imitates an answer with its four parts. A full request differs from an update in the first
  // part alone. Missing samples leave their part undefined.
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

  /** Those that are not finished, unless the options name other states. */
  getGroupageDataForComObjAndCheckpoint(
    checkpoints: Checkpoints | undefined,
    isTourTransfer: boolean,
    registration: Registration | null | undefined,
    options?: TourOptions | null,
  ): Promise<GroupageSet> {
    const given = options ?? {};
    // One test for three choices: addressee fields, `Bitmask` and operation. Changing one of them
    // alone would send a request to an operation that is meant for the other form.
    const isUsual = isOrderData(given);
    // Has no effect outside the usual case, where no `Bitmask` is sent. A mask of 0 is not
    // replaced by the default, because `??` reacts to null and undefined only.
    const states = getBitMaskFromArray(given.bitMaskForPreload);
    // In the unusual case, a missing addressee becomes an empty object, so `ComObj` is still
    // there, and `hostPlace` adds its fields.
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

  /** The whole tour of a package. */
  getGroupageDataForUnitRefIdLabelAndComObj(
    label: string,
    checkpoint?: Checkpoints,
    registration?: Registration | null,
    options?: TourOptions | null,
  ): Promise<GroupageSet> {
    // Only the first checkpoint counts: from ['A', 'B'], 'A' is sent. A missing checkpoint is
    // turned into an empty list first, so reading its first entry gives undefined.
    const Reqdata = {
      RefIdLabel: label,
      ComObj: this.hostRequestedAddressee(options ?? {}, registration),
      ...keep(isSet, { Checkpoint: listOf(checkpoint || [])[0] }),
    };
    return this.readTours(api.OrderData.GetCompleteProcessForUnitRefIdLabelAndComObj, Reqdata, sampleTours);
  },

  // Joins two steps, choosing the addressee and converting it, so that requests by addressee and
  // by package label treat options and registration alike.
  hostRequestedAddressee(options: TourOptions, registration?: Registration | null) {
    return this._genWebServiceComObject(this.getServiceInterfaceComObj(options, registration, true));
  },

  getInventoryByConsigneeShipmentNo(numbers: OneOrMore<string>): Promise<GroupageSet> {
    // `listOf` lets callers pass one number or several; the request has a list in both cases.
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
    // The list has exactly one entry, even if `comObj` is missing. In that case training mode gets
    // no sample and returns no tours.
    const Reqdata = { ComObjects: [this._genWebServiceComObject(comObj, true)], RetourFlag: retoure };
    return this.readTours(api.OrderData.GetInventoryByComObjects, Reqdata, comObj ? sampleTours : undefined);
  },

  /** A tour that the back-end makes from a template. */
  getCompleteRepOrder(
    templateId?: number | string | null,
    userName?: string | null,
    skipsRestrictions = false,
    delayInMinutes?: number | null,
  ): Promise<GroupageSet> {
    // Uses template 1 if the id is missing or 0. The other three fields are filtered by `isSet`,
    // and `skipsRestrictions` is false unless the caller sets it.
    const Reqdata = {
      RepOrderData: { Id: templateId || 1 },
      ...keep(isSet, {
        DelayInMinutes: delayInMinutes,
        SkipDeviceUserRestrictions: skipsRestrictions,
        UserName: userName,
      }),
    };
    // Without a sample, training mode neither creates a tour nor returns one.
    return this.readTours(api.OrderData.FillAndGenerateTemplateRepOrder, Reqdata);
  },
} satisfies ThisType<WebService>;
