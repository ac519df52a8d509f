/*
 * Lets the driver settle packing that is still booked to the account, with the same settings for
 * each checkpoint except 'DOCUMENTATION'. The request asks for the driver's open bookings,
 * `jobRefIdLabel` serves as the criterion for unique jobs, and `packingOfBooking` writes the
 * packing into the status. Without an amount, a packing number or packing rows it returns early
 * and leaves the status as it was. The sign of an amount is dropped and the stop decides the
 * direction: -5 becomes 5 returned and 0 delivered when loading, otherwise 5 delivered and 0
 * returned.
 */
import { allBut, perCheckpoint } from '../builders/checkpoints';
import { buttonStepWithSemicolon } from '../builders/clicks';
import { cancelEntry, emptyEntry, footer, okEntry } from '../builders/footer';
import { itemRegistration } from '../builders/itemRegistration';
import { noList, noText } from '../builders/values';

/**
 * The driver's ID is read when this text is evaluated, so it belongs to the driver registered at
 * that moment and not to the one present when the settings were built. `DriverNos` is a list even
 * for one driver.
 */
const bookingsOfDriver = `function(){
  return { Accounts: { DriverNos: [self.registration.driverId()], ExcludeClosed: true } };
}()`;

/** Fills in the packing of a booking: as taken back if the stop is for loading, otherwise as delivered. */
const packingOfBooking = `function(){
  if (!masterData.amount || !masterData.packingNo || !masterData.packing || !masterData.packing.length) return;
  var isLoading = self.isCheckpointLoading(self.callParams.checkpoint);
  item.currentStatus.packing = masterData.packing.map(function(booked) {
    var row = self.packing.getEmptyPacking();
    var amount = Math.abs(booked.amount);
    row.packingId = booked.packingNo;
    row.deliver = isLoading ? 0 : amount;
    row.return = isLoading ? amount : 0;
    row.exchange = true;
    return row;
  });
}()`;

/** Settings for packing that is still booked to the driver's account. */
export const accountPackingReprocess = () =>
  perCheckpoint(allBut('DOCUMENTATION'), () => ({
    ...noText('accountDestination', 'accountSource', 'checkConditionCallSignature', 'setFollowStatusOnAbort'),
    jobPacking: { collective: true },
    jobPckStatus: "'PEX'",
    enrichJobStatus: packingOfBooking,
    deleteDataAfterProcessing: "{delete: 'no', done: false}",
    ...noList('preWorkflow', 'followWorkflow'),
    footerEntries: footer(cancelEntry(), emptyEntry(), emptyEntry(), {
      ...okEntry('$root.viewSelectedMasterData() && $root.viewSelectedMasterData().length>0'),
      click: buttonStepWithSemicolon('next'),
    }),
    initialLabelInputLevel: "'job'",
    request: {
      requestParameter: bookingsOfDriver,
      filterFunctionForAccountData: 'true',
      buildUniqueJobs: true,
      removeNegativeAmountData: false,
      uniqueJobsCriteria: "booking && booking.jobRefIdLabel ? booking.jobRefIdLabel : ''",
    },
    registration: {
      ...itemRegistration(),
      defaultLabelForRegister: "item && item.jobRefIdLabel ? item.jobRefIdLabel : ''",
      registerNewJobMode: 'label',
      registeringUnitToSpecialPlace: false,
      ...noText('newJobTicketId', 'newProcessZel3RefIdLabel'),
    },
  }));
