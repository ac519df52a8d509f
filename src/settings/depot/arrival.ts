import { backEntry, confirmFooter, footer } from '../builders/footer';
import { on } from '../builders/values';

/**
 * Whether the entered number belongs to the address of the stop, or is `overrideAddressId`, which is always accepted.
 * Without a stop, only `overrideAddressId` is accepted.
 */
const isKnownAddress =
  'function(){var stop = self.groupage.data().transaction()[0]; var data = stop && stop.target.address && stop.target.address.masterData; var no = data && data.address && data.address.remark1; return self.addressId() === self.settings().overrideAddressId || (!!no && no === self.addressId());}()';

export const arrival = () => ({
  ...on('dateEditable', 'timeEditable'),
  addressIdVisible: 'function(){return false;}()',
  overrideAddressId: '99999999',
  addressIdValidRules: isKnownAddress,
  footerEntries: confirmFooter(),
});

/** Settings for the check whether a stop is at the position of its address. */
export const addressPositionValidation = () => ({
  geoPosUpdateStatus: 'GEOUP',
  geoPosTolerance: 50, // metres
  footerEntries: footer(backEntry()),
});
