/*
 * Connects the web service with the functions that write requests, which know nothing of the
 * service itself. Methods that need settings, the serializer or the device collect these in a
 * fresh context and pass it on with the records. Parts that can be written from their arguments
 * alone are plain references to the functions. Packings lie in between: they need no context, but
 * a callback that translates reasons. The methods read their data through this, so they have to be
 * called on the web service or bound to it.
 */
import type { OneOrMore } from '../../../core/oneOrMore';
import type { Address } from '../../data/address';
import type { LoadingUnitSet } from '../../data/loadingUnitSet';
import type { MessageSender } from '../../data/message';
import type { MiscItem } from '../../data/miscItem';
import type { Packing } from '../../data/packing';
import type { Registration } from '../../data/registrationRecord';
import { type Activity, activityRequest } from '../requests/activityRequest';
import { type AnyCheckResult, itemCheckRequest, vehicleCheckRequest } from '../requests/checkResults';
import { hostDeviceMovement } from '../requests/deviceMovement';
import { hostGeoposition } from '../requests/geoposition';
import { hostAppointments } from '../requests/hostAppointments';
import { hostFueling } from '../requests/hostFueling';
import { hostKeyValuePairs } from '../requests/hostKeyValuePairs';
import { hostOrigin, hostSender } from '../requests/hostOrigin';
import {
  hostPackageInformation,
  hostPackings,
  hostPackingTransactions,
  hostReturnedPackings,
} from '../requests/hostPackings';
import { hostPayments } from '../requests/hostPayments';
import { hostCoSigners, hostSignature, hostSigner } from '../requests/hostSigners';
import { hostAdditionalTexts, hostPositionInfos, hostReceiverRouting } from '../requests/hostTaskDetails';
import { hostImages } from '../requests/images';
import { loadingUnitRequest } from '../requests/loadingUnitRequest';
import { miscItemRequest } from '../requests/miscItemRequest';
import type { RequestContext } from '../requests/requestContext';
import { hostMeasuringData, hostSensors } from '../requests/sensors';
import { hostVehicleMovement } from '../requests/vehicleMovement';
import type { WebService } from '../webservice';

/** Functions that build the requests of the queue and their parts. Other parts of the app call them by these names. */
export const requests = {
  /**
   * Returns the data that requests need besides their records. Must be called for each request, because the settings
   * may have changed.
   */
  _getRequestContext(): RequestContext {
    // Both settings must be on for a device to act for its hub. If tracking is off, the second one
    // isn't even read.
    const { mdSettings } = this;
    return {
      serializer: this.serializer,
      actsForHub:
        mdSettings.getSettings('tracking.enable') && mdSettings.getSettings('tracking.hubComObjForOrigin'),
      deviceType: this.deviceType,
      uniqueDeviceId: this.device.getUniqueDeviceId(),
    };
  },

  // The order of the last two parameters matters to callers: both are optional booleans, so the
  // compiler doesn't notice when they are swapped.
  _genSetVehicleCheckResultData(
    results: OneOrMore<AnyCheckResult>,
    registration: Registration,
    contacts?: readonly Address[] | null,
    sendDamageStatus?: boolean,
    suppressAutomaticVehicleCombination?: boolean,
  ) {
    // The options are passed by name from here on. One that the caller omits arrives as undefined,
    // which leaves the default to vehicleCheckRequest.
    return vehicleCheckRequest(results, registration, this._getRequestContext(), {
      contacts,
      sendDamageStatus,
      suppressAutomaticVehicleCombination,
    });
  },

  _genSetItemCheckResultData(results: OneOrMore<AnyCheckResult>, registration: Registration) {
    return itemCheckRequest(results, registration, this._getRequestContext());
  },

  // Takes the whole set and not a list, unlike the method for other items below.
  _genSetLoadingUnitStatusData(units: LoadingUnitSet, registration: Registration) {
    return loadingUnitRequest(units, registration, this._getRequestContext());
  },

  _genSetMiscItemStatusData(items: readonly MiscItem[], registration: Registration) {
    return miscItemRequest(items, registration, this._getRequestContext());
  },

  _genSetActivityStatusData(activity: Activity) {
    return activityRequest(activity, this._getRequestContext());
  },

  // Without isTrailer the origin is that of the device with its vehicle. The flag is passed on
  // unchanged, also when it is undefined.
  _genWebServiceOriginObject(registration: Registration, isTrailer?: boolean) {
    return hostOrigin(registration, this._getRequestContext(), isTrailer);
  },

  _genWebServiceSenderObject(sender: MessageSender) {
    return hostSender(sender, this._getRequestContext());
  },

  // Asks for no more than the distance, so any record with such a member can be passed, for
  // example an activity.
  _genWebServiceDeviceMovementObject(
    values: { gpsTrackDistance?: number | null },
    registration: Registration,
  ) {
    return hostDeviceMovement(values, registration, this._getRequestContext());
  },

  _genWebServiceGeoObject: hostGeoposition,
  _genWebServiceVehicleMovementObject: hostVehicleMovement,
  _genWebServiceFuelingObject: hostFueling,
  _extractSignature: hostSignature,
  _extractSigner: hostSigner,
  _extractCoSignerList: hostCoSigners,
  _extractImageList: hostImages,
  _extractKeyValuePairs: hostKeyValuePairs,
  _extractAdditionalTextList: hostAdditionalTexts,
  _extractReceiverRouting: hostReceiverRouting,
  _extractPosInfoList: hostPositionInfos,
  _extractPackageInformationForUnit: hostPackageInformation,
  _extractPackingAccountTransactionList: hostPackingTransactions,
  _extractPaymentList: hostPayments,
  _extractAppointmentList: hostAppointments,
  _extractSensorData: hostSensors,
  _extractMeasuringData: hostMeasuringData,

  /** @param short only includes the number of returned pieces of each packing */
  _extractPackingList(packings?: readonly Packing[] | null, short = false) {
    // Returns before a callback is needed, so the short form looks up no reasons.
    if (short) return hostReturnedPackings(packings);
    // The arrow function keeps this, which the lookup needs for the settings and translations.
    // Passing the method itself would lose it.
    return hostPackings(packings, (code, text) => this._getMigrationDifferenceReasonText(code, text));
  },

  /** Returns the text of a reason in the language of the back-end. An unknown reason keeps its own text. */
  _getMigrationDifferenceReasonText(code: string, ownText: string): string {
    // Read at each call, so a changed setting applies to the next reason.
    const lng = this.mdSettings.getSettings('core.language.defaultHostLanguage');
    // The order is a ranking: a text under the first key wins over one under the second, and the
    // first key is also the last resort.
    const keys = [`PackingDifferenceReason.${code}`, `jobPackingDifference.reason.${code}`];
    // Both keys are looked up, in the same order, so that each text can be compared with the key
    // at its index.
    const texts = keys.map((key) => this.languageModule.translate(key, { lng }));
    // A text equal to its key means that there is no translation. For 'LOST' with a text under the
    // second key alone, the first comparison fails and the second text is returned. For an unknown
    // 'X', find gives undefined, so the entered text is used, or 'PackingDifferenceReason.X' if
    // that is empty.
    return texts.find((text, index) => text !== keys[index]) ?? (ownText || keys[0]);
  },
} satisfies ThisType<WebService>;
