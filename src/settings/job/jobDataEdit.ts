import { allBut, perCheckpoint } from '../builders/checkpoints';
import { backEntry, confirmFooter, emptyEntry, footer, okEntry } from '../builders/footer';
import { menu } from '../builders/menu';
import { off, on } from '../builders/values';

/** Whether the status means that nothing was handed over. */
const isNegative = `function(){
  var master = item && item.currentStatus.master;
  var flags = master && master.server && master.server.flags;
  return !!flags && flags.negative === true;
}()`;

/** Returns an expression: the entered value, or else the planned one. */
const entered = (field: string) => `current.${field} || target.${field} || 0`;
const routed = (field: string) => `current.receiverRouting.${field} || null`;

/** Settings for the page on which the driver can correct the numbers and references of a consignment. */
export const jobDataEdit = () =>
  perCheckpoint(
    allBut('DOCUMENTATION', 'NEUTRAL'),
    () => ({
      acquireStatusAppointments: {},
      unitCounter: true,
      unitCounterPrefilledValue: entered('unitCounter'),
      unitCounterInitial: `${isNegative} ? '0' : 'target'`,
      unitCounterEnabled: `!${isNegative}`,
      unitCounterGenerateValueIfNotEdit: 'null',
      postcode: false,
      postcodePrefilledValue: routed('postcode'),
      postcodeGenerateValueIfNotEdit: 'null',
      country: false,
      countryPrefilledValue: routed('country'),
      countryGenerateValueIfNotEdit: 'null',
      countryList: 'de en cs it fr sk hu ro sr pl bg es ru nl sl tr sv'.split(' '),
      ...on('weight', 'loadingMeter', 'volume', 'storingPosition'),
      weightPrefilledValue: entered('weight'),
      weightGenerateValueIfNotEdit: 'null',
      loadingMeterPrefilledValue: entered('loadingMeter'),
      loadingMeterGenerateValueIfNotEdit: 'null',
      volumePrefilledValue: entered('volume'),
      volumeGenerateValueIfNotEdit: 'null',
      storingPositionPrefilledValue: entered('storingPosition'),
      storingPositionGenerateValueIfNotEdit: 'null',
      ...off('customerReference', 'receiverReference', 'refIdLabel'),
      refIdLabelPrefilledValue: 'target.getLabel()',
      refIdLabelEdit: '!self.refIdLabelIsFromTarget()',
      refIdLabelGenerateTargetIfNotEdit: false,
      customerReferenceInitial: "'target'",
      receiverReferenceInitial: "'target'",
      infoText: '',
      jobMenu: menu("'jobEditMenu.title'", []),
      footerEntries: confirmFooter(),
    }),
    {
      GROUPAGE_SERVICE_PICKUP: {
        ...off('weight', 'loadingMeter', 'volume', 'storingPosition'),
        footerEntries: footer(backEntry(), emptyEntry(), emptyEntry(), okEntry()),
      },
    },
  );
