// @vitest-environment jsdom
import { observable } from 'knockout';
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { Container } from '../core/dependencyInjection';
import { ReportingLevel } from '../device/reporting';
import { type PackingEntry as Kind, MdPacking } from '../masterData/mdPacking';
import { AddressData } from '../model/data/addressData';
import { PackingAccountTransactionHost } from '../model/data/packingAccountTransactionHost';
import type { Model } from '../model/model';
import { defaultSettings } from '../settings/defaultSettings';
import { openModule } from './groupage/testing/openModule';
import { startTour } from './groupage/testing/startTour';
import { LoadingEquipmentVm } from './loadingEquipmentVm';

const flags = { exchange: true, useInPackingExchange: true };
/**
 * Each kind stands for one case of the filter. EP and H1 are for everybody, by an empty list and
 * by "default"; OWN is reserved for partner 700 and not exchanged; FREE has no list at all. The
 * sort numbers put H1 before EP, contrary to their order here.
 */
const kinds: Kind[] = [
  { id: 'EP', text: 'Europalette', sortId: 2, flags, dispatcherAddrIds: [] },
  { id: 'H1', sortId: 1, flags, dispatcherAddrIds: ['default'] },
  { id: 'OWN', sortId: 3, flags: { ...flags, exchange: false }, dispatcherAddrIds: ['700'] },
  { id: 'FREE', sortId: 4, flags },
];

let model: Model;
// The tour is started once, and all tests share its model.
beforeAll(async () => {
  ({ model } = await startTour());
});
// The tests put spies on the shared model, so those of the previous test are removed first.
beforeEach(() => {
  vi.restoreAllMocks();
  Container.get(MdPacking).setData(kinds);
});

/**
 * Opens the exchange with the default settings, overridden by those given. The spy replaces the
 * request to the model, so the tests can read what would be queued.
 */
function openExchange(settings: object = {}) {
  const vm = new LoadingEquipmentVm({
    groupage: openModule(),
    settings: observable({ ...defaultSettings.loadingEquipment, ...settings }),
    // Only H1 has a translation. Other keys come back unchanged, and the names expected below then
    // show the plain id.
    i18nTranslate: (key) => (key === 'packing.H1' ? 'Hygienepalette' : key),
    registration: { branch: () => '12' },
    // The module itself permits going on, so the result of `allowNext` depends on the exchange
    // alone.
    viewAllowNext: () => true,
  });
  const queued = vi.spyOn(model, 'requestDoLoadingEquipmentTransaction').mockResolvedValue();
  return { vm, queued };
}

const partner = (addrId: string) => Object.assign(new AddressData(), { addrId });
const idsOf = ({ packingData }: LoadingEquipmentVm) => packingData().map(([first]) => first.packingId);

// "00700" finds the packing of "700" because leading zeros do not count. Partner 800 has none of
// its own and gets the general kinds, without FREE. In the last case OWN is chosen for the partner
// first and then dropped, as it is not exchanged.
test.each<[who: string, addrId: string, settings: object, exchangeOnly: boolean, ids: string[]]>([
  ['no partner yet', '', {}, false, ['EP', 'H1', 'OWN', 'FREE']],
  ['a partner with packing of its own', '00700', {}, false, ['OWN']],
  ['another partner', '800', { sortByMasterData: true }, false, ['H1', 'EP']],
  ['only exchanged packing', '700', {}, true, []],
])('the list has the packing that fits: %s', (_who, addrId, settings, exchangeOnly, ids) => {
  const { vm } = openExchange(settings);
  if (addrId) vm.selectedAddress(partner(addrId));
  vm.setPackingData(exchangeOnly);
  expect(idsOf(vm)).toEqual(ids);
});

test('the driver can continue when a count, the partner and the vehicle are entered', () => {
  const { vm } = openExchange({ editVehicleRegNo: true });
  vm.setPackingData();
  // The second column of a row holds the current counts.
  const [, current] = vm.packingData()[0]!;
  // The steps build on each other, so only the last one meets all conditions. The empty text shows
  // that touching the field is not enough, while "0" is a valid count.
  const steps = [
    () => vm.selectedAddress(partner('800')),
    () => vm.vehicleRegNo('KS-DA 815'),
    () => current.return(''),
    () => current.return('0'),
  ];
  const allowed = steps.map((step) => {
    step();
    return vm.allowNext(document.body);
  });
  expect(allowed).toEqual([false, false, false, true]);
});

test('selected packing is added once, and can be removed again', () => {
  const { vm } = openExchange();
  vm.setPackingData();
  // Index 1 is H1, which already has a row. It is still added, as the fifth row.
  vm.setPackingListForView()()[1]!.meta!.checked(true);
  vm.addPackingFromList();
  // The second call adds nothing, because the first one cleared the mark.
  vm.addPackingFromList();
  expect(idsOf(vm)).toEqual(['EP', 'H1', 'OWN', 'FREE', 'H1']);
  // Row 0 comes from the master data and stays; row 4 was added from the list and goes. Without an
  // index nothing is removed.
  expect([vm.removePackingFromList(0), vm.removePackingFromList(4), vm.removePackingFromList()]).toEqual([
    false,
    true,
    false,
  ]);
  expect(kinds.map((kind) => vm.getPackingNameByOrder(kind))).toEqual([
    'Europalette',
    'Hygienepalette',
    'OWN',
    'FREE',
  ]);
});

test('a booking contains its signer; if it cannot be queued, this is logged and the counts stay', async () => {
  const { vm, queued } = openExchange({ editVehicleRegNo: true });
  vm.setPackingData();
  // Without counts nothing is queued, so the first recorded call below belongs to the second
  // booking.
  expect(vm.sendPackingData('K1')).toBe(false);
  const [, current] = vm.packingData()[0]!;
  // A delivered count of 0 gives no transaction. Only the return of 4 is booked, from branch 12 to
  // supplier K1.
  current.deliver(0);
  current.return('4');
  vm.vehicleRegNo('KS-DA 815');
  vm.signature('data:image/png;base64,QUJD');
  // The length must be set too, since a signature with length 0 is not added to the booking.
  vm.signatureLength(3);
  const report = vi.spyOn(vm.reporting, 'report');
  queued.mockRejectedValueOnce(new Error('disk full'));
  // The result is true although queuing fails, because the method does not wait for it. The report
  // comes later, hence the `waitFor` below.
  expect(vm.sendPackingData('K1')).toBe(true);
  expect(queued.mock.calls[0]![0]).toMatchObject([
    {
      packingNo: 'EP',
      amount: 4,
      sourceAccount: { branch: { no: '12' } },
      destinationAccount: { supplier: { id: 'K1' } },
      addInfo: {
        customReferences: [{ type: 'Vehicle', value: 'KS-DA 815' }],
        signers: [{ signature: { type: 'PNG', data: 'QUJD' } }],
      },
    },
  ]);
  await vi.waitFor(() => expect(report.mock.calls[0]?.[0]).toBe(ReportingLevel.CRITICAL));
  expect(current.return()).toBe('4');
});

test('bookings for the same job are shown as one', () => {
  const { vm } = openExchange();
  const book = (jobRefIdLabel: string, packingNo: string, amount: number) =>
    Object.assign(new PackingAccountTransactionHost(), { jobRefIdLabel, packingNo, amount });
  // Job 20 is booked before job 3, but comes second in the result, since number-like keys are
  // listed in ascending order. Its EP amounts 2 and 4 add up to 6. The booking without a job has
  // an empty key and is left out.
  vm.doneTransactions([
    book('20', 'EP', 2),
    book('3', 'EP', 1),
    book('20', 'H1', 5),
    book('20', 'EP', 4),
    book('', 'EP', 9),
  ]);
  const show = (request: object) =>
    vm
      .prepareAccountData({ request: { filterFunctionForAccountData: 'true', ...request } })
      .map(({ jobRefIdLabel, packing }) => [jobRefIdLabel, packing]);
  const uniqueJobsCriteria = 'booking.jobRefIdLabel';
  expect(show({ buildUniqueJobs: true, uniqueJobsCriteria })).toEqual([
    ['3', [{ packingNo: 'EP', amount: 1 }]],
    [
      '20',
      [
        { packingNo: 'EP', amount: 6 },
        { packingNo: 'H1', amount: 5 },
      ],
    ],
  ]);
  // Grouping has summed up copies in `packing`, so the bookings still have their own amounts, of
  // which 5 and 9 pass.
  expect(show({ filterFunctionForAccountData: 'item.amount > 4' })).toHaveLength(2);
  // An expression that cannot be evaluated counts as false, so no booking is shown.
  expect(show({ filterFunctionForAccountData: 'nobody.knows' })).toEqual([]);
});
