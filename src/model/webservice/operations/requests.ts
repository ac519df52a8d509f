/*
 * Gives the web service one method for each request or part of a request that the app can ask for,
 * and leaves the writing to imported functions. Control passes straight through: a method adds the
 * present context to its arguments and returns what the function returns. Functions that need no
 * context are assigned directly and so don't depend on this. The other methods do, and must be
 * called as methods of the web service. Nothing is stored here between two calls.
 */
import type { OneOrMore } from '../../../core/oneOrMore';
import type { Address } from '../../data/address';
import type { LoadingUnitSet } from '../../data/loadingUnitSet';
import type { MessageSender } from '../../data/message';
import type { MiscItem } from '../../data/miscItem';
import type { Packing } from '../../data/packing';
import type { Registration } from '../../data/registration';
import { type Activity, activityRequest } from '../requests/activity';
import { hostAppointments } from '../requests/appointments';
import { type AnyCheckResult, itemCheckRequest, vehicleCheckRequest } from '../requests/checkResults';
import { hostDeviceMovement } from '../requests/deviceMovement';
import { hostFueling } from '../requests/fueling';
import { hostGeoposition } from '../requests/geoposition';
import { hostImages } from '../requests/images';
import { hostKeyValuePairs } from '../requests/keyValuePairs';
import { loadingUnitRequest } from '../requests/loadingUnits';
import { miscItemRequest } from '../requests/miscItems';
import { hostOrigin, hostSender } from '../requests/origin';
import {
  hostPackageInformation,
  hostPackings,
  hostPackingTransactions,
  hostReturnedPackings,
} from '../requests/packing';
import { hostPayments } from '../requests/payments';
import type { RequestContext } from '../requests/requestContext';
import { hostMeasuringData, hostSensors } from '../requests/sensors';
import { hostCoSigners, hostSignature, hostSigner } from '../requests/signers';
import { hostAdditionalTexts, hostPositionInfos, hostReceiverRouting } from '../requests/taskDetails';
import { hostVehicleMovement } from '../requests/vehicleMovement';
import type { WebService } from '../webservice';

/** Functions that build the requests of the queue and their parts. Other parts of the app call them by these names. */
export const requests = {
  /** Returns the present context. Must be called for each request, because the settings may have changed. */
  _getRequestContext(): RequestContext {
    // The second setting counts only while tracking is enabled, since the && stops at the first
    // one that is off. The id of the device is asked for each time, even if the request has no use
    // for it.
    const { mdSettings } = this;
    return {
      serializer: this.serializer,
      actsForHub:
        mdSettings.getSettings('tracking.enable') && mdSettings.getSettings('tracking.hubComObjForOrigin'),
      deviceType: this.deviceType,
      uniqueDeviceId: this.device.getUniqueDeviceId(),
    };
  },

  // Accepts one result or several. The contacts may be null or missing, and both are handed on as
  // they are.
  _genSetVehicleCheckResultData(
    results: OneOrMore<AnyCheckResult>,
    registration: Registration,
    contacts?: readonly Address[] | null,
    sendDamageStatus?: boolean,
    suppressAutomaticVehicleCombination?: boolean,
  ) {
    // Names the trailing arguments, so that the two booleans can't be mixed up beyond this point.
    return vehicleCheckRequest(results, registration, this._getRequestContext(), {
      contacts,
      sendDamageStatus,
      suppressAutomaticVehicleCombination,
    });
  },

  // Has no options, in contrast to the check of a vehicle: the results and the registration are
  // enough.
  _genSetItemCheckResultData(results: OneOrMore<AnyCheckResult>, registration: Registration) {
    return itemCheckRequest(results, registration, this._getRequestContext());
  },

  _genSetLoadingUnitStatusData(units: LoadingUnitSet, registration: Registration) {
    return loadingUnitRequest(units, registration, this._getRequestContext());
  },

  _genSetMiscItemStatusData(items: readonly MiscItem[], registration: Registration) {
    return miscItemRequest(items, registration, this._getRequestContext());
  },

  // Takes no separate registration, because the activity carries its own.
  _genSetActivityStatusData(activity: Activity) {
    return activityRequest(activity, this._getRequestContext());
  },

  // A caller that wants the origin for a trailer must say so with the flag, as the registration
  // can hold both a vehicle and a trailer.
  _genWebServiceOriginObject(registration: Registration, isTrailer?: boolean) {
    return hostOrigin(registration, this._getRequestContext(), isTrailer);
  },

  // Needs the context like the origin does, but starts from the sender of a message instead of a
  // registration.
  _genWebServiceSenderObject(sender: MessageSender) {
    return hostSender(sender, this._getRequestContext());
  },

  // The distance comes from the values, and the identity of the device from the registration and
  // the context. A distance of null is allowed.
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
    // The short form contains no reasons for differences, so it needs neither the settings nor the
    // translations.
    if (short) return hostReturnedPackings(packings);
    // Hands over the lookup as a callback, which keeps the writing of packings independent of the
    // web service. An arrow function is needed because the lookup uses this.
    return hostPackings(packings, (code, text) => this._getMigrationDifferenceReasonText(code, text));
  },

  /** Returns the text of a reason in the language of the back-end. An unknown reason keeps its own text. */
  _getMigrationDifferenceReasonText(code: string, ownText: string): string {
    // This is the language for the back-end, which can differ from the one that the app shows to
    // its user.
    const lng = this.mdSettings.getSettings('core.language.defaultHostLanguage');
    // Two places can hold the text of a code. The first has priority, so exchanging the keys would
    // change which text is sent when both exist.
    const keys = [`PackingDifferenceReason.${code}`, `jobPackingDifference.reason.${code}`];
    // Relies on translate returning the key itself if it finds no text. The results stay in the
    // order of the keys.
    const texts = keys.map((key) => this.languageModule.translate(key, { lng }));
    // Picks the first text that differs from its own key. If there is none, the entered text
    // follows, and an empty one gives way to the first key, so a code 'X' without any text is sent
    // as 'PackingDifferenceReason.X'. The ?? applies only when nothing was found, so a translation
    // that is an empty text would be returned as it is.
    return texts.find((text, index) => text !== keys[index]) ?? (ownText || keys[0]);
  },
} satisfies ThisType<WebService>;
