import { backEntry, confirmFooter, footer } from '../forms/footer';
import { on } from '../forms/values';

/** The number that the address itself has, or one that is always taken. Without a stop there is no other. */
const isKnownAddress =
  'function(){var stop = self.groupage.data().transaction()[0]; var data = stop && stop.target.address && stop.target.address.masterData; var no = data && data.address && data.address.remark1; return self.addressId() === self.settings().overrideAddressId || (!!no && no === self.addressId());}()';

export const arrival = () => ({
  ...on('dateEditable', 'timeEditable'),
  addressIdVisible: 'function(){return false;}()',
  overrideAddressId: '99999999',
  addressIdValidRules: isKnownAddress,
  footerEntries: confirmFooter(),
});

/** Whether a stop lies where its address says. */
export const addressPositionValidation = () => ({
  geoPosUpdateStatus: 'GEOUP',
  geoPosTolerance: 50, // metres
  footerEntries: footer(backEntry()),
});
