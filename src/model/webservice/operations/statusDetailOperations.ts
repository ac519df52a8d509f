/*
 * Gathers functions that turn parts of a status into the form the back-end expects, so that they
 * can be called as methods of the web service. The entries are references to imported functions,
 * except two methods that need the service's serializer. Those two work only when called on an
 * object that has `serializer`, since `ThisType` gives `this` a type but no value.
 */
import type { ComObject } from '../../data/comObject';
import type { PackingExchangeAddInfo } from '../../data/status/jobStatus';
import {
  findImageFlags,
  hostAuthorizationSigner,
  hostCallData,
  hostChamber,
  hostChamberData,
  hostCounters,
  hostCustomerReferences,
  hostDates,
  hostExtraServices,
  hostImmediatePayer,
  hostLevel,
  hostMasterElement,
  hostPackingExchange,
  hostPackingExchangeSigner,
  hostPauseData,
  hostReasonCodes,
  hostSatisfactionRatings,
  hostSeals,
  hostTimestamps,
} from '../requests/hostStatusDetails';
import { getBitMaskFromArray } from '../serverDefines';
import type { WebService } from '../webservice';

/** Functions that build parts of requests about tours. Other parts of the app call them by these names. */
export const statusDetails = {
  // The flag selects the serializer rule. The default rule sends an `Active` member, as in {
  // ComId: 'B12', Branch: '12', Active: false }.
  _genWebServiceComObject(comObj?: ComObject | null, withoutActive = false) {
    return this.serializer.serialize(comObj, withoutActive ? 'ComObject' : 'ComObjectActive');
  },

  // Not a plain reference like the entries below, because `hostPackingExchange` takes the
  // serializer as its second argument.
  _extractPackingExchangeAddInfo(info?: PackingExchangeAddInfo | null) {
    return hostPackingExchange(info, this.serializer);
  },

  mapLevelToServerLevel: hostLevel,
  getBitMaskFromArray,
  _retrieveFlagFromImages: findImageFlags,
  _extractReasonCodeList: hostReasonCodes,
  _extractDateList: hostDates,
  _extractTimestampList: hostTimestamps,
  _extractAuthorizationSigner: hostAuthorizationSigner,
  _extractSignerOfPackingExchange: hostPackingExchangeSigner,
  _extractChamber: hostChamber,
  _extractSeal: hostSeals,
  _extractCounterList: hostCounters,
  _extractCustomerRefList: hostCustomerReferences,
  _extractSatisfactionRating: hostSatisfactionRatings,
  _extractMasterElement: hostMasterElement,
  _extractCallData: hostCallData,
  _extractExtraServices: hostExtraServices,
  _extractImmediatePayer: hostImmediatePayer,
  _extractChamberData: hostChamberData,
  _extractPauseData: hostPauseData,
} satisfies ThisType<WebService>;
