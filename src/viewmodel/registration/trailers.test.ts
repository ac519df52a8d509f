/*
 * Checks how trailers and loading units are coupled, whether the driver enters them, the back-end
 * reports them, or the last couple state is requested. Each test opens its own registration with
 * two known trailers. Most steps compare the registered trailer instead of the fields on the page.
 * Changes that are carried out later are polled, while an immediate comparison means that the
 * value must be there at once.
 */
import { afterEach, expect, test } from 'vitest';
import { Container } from '../../core/dependencyInjection';
import { MdSettings } from '../../masterData/mdSettings';
import { CoupleState } from '../../model/data/coupleState';
import { LoadingUnit } from '../../model/data/loadingUnit';
import { getSlotNo } from './coupleStates';
import { openRegistration } from './testing/openRegistration';

const settings = Container.get(MdSettings);
/**
 * Only this trailer has a type, so a 'tank' that remains after a change shows that details of the
 * former trailer were kept.
 */
const TANK = { No: 'T1', RegistrationNo: 'AB 1', Type: 'tank' };
const BOX = { No: 'T2', RegistrationNo: 'AB 2' };

// The settings are shared by the tests, so what one of them sets must not reach the next.
afterEach(() => settings.revertTemporarySettings());

const opened = () => openRegistration({ vehicles: [TANK, BOX] });
type Opened = Awaited<ReturnType<typeof opened>>;

/**
 * Reads the registration and not the fields, which may hold typed values that are not registered.
 */
const coupled = ({ registration }: Opened) => {
  const { vehicleNo, vehicleRegNo, vehicleSubType } = registration.getTrailer();
  return [vehicleNo, vehicleRegNo, vehicleSubType];
};

/**
 * The numbers of the units lie one level deeper. Passing them in `members` would replace the whole
 * unit objects.
 */
const stateOf = (members: Partial<CoupleState>, unitNo1 = '', unitNo2 = ''): CoupleState => {
  const state = Object.assign(new CoupleState(), members);
  state.loadingUnit1.loadingUnitNo = unitNo1;
  state.loadingUnit2.loadingUnitNo = unitNo2;
  return state;
};

test('a typed trailer gets its own details, and an unknown one gets none of the former trailer', async () => {
  const page = await opened();
  const { vm, model } = page;
  vm.vehicleNo('V1');
  vm.trailerNo('T1');
  await vm.setTrailer('coupleTrailer', 'No', true);
  expect(coupled(page)).toEqual(['T1', 'AB 1', 'tank']);

  // Only the plate is typed, while the field of the number still holds T1. The typed text must
  // become the number as it is, and the plate in upper case.
  vm.trailerRegNo('xy 9');
  await vm.setTrailer('coupleTrailer');
  expect(coupled(page)).toEqual(['xy 9', 'XY 9', '']);
  vm.trailerNo('T1');
  vm.trailerRegNo('AB 1');
  await vm.saveTrailerRegNo('m');
  // The type stays empty although T1 is known: saving the plate brings only number and plate.
  expect(coupled(page)).toEqual(['T1', 'AB 1', '']);

  await vm.setTrailer('decoupleTrailer', undefined, true);
  await vm.setTrailer('decoupleTrailer', undefined, true);
  expect(coupled(page)).toEqual(['', '', '']);
  // Five changes lead to two reports. The changes without the last argument are not reported, and
  // the second uncoupling finds no trailer to report.
  const reported = model.sendCoupleState.mock.calls.map(([[state]]) => state);
  expect(reported).toMatchObject([
    { action: 'ADD', vehicleNo: 'V1', trailerNo: 'T1' },
    { action: 'REMOVE', vehicleNo: 'V1', trailerNo: 'T1' },
  ]);
});

test('a trailer without a plate can be uncoupled', async () => {
  const page = await opened();
  // The plate comes first and is empty, so the trailer is known by its number T3 only.
  await page.registration.setTrailer('', 'T3');
  await page.vm.setTrailer('decoupleTrailer');
  expect(coupled(page)).toEqual(['', '', '']);
});

test('a trailer that the back-end couples replaces the one that is still selected', async () => {
  const page = await opened();
  const { vm, registration } = page;
  vm.selectedTrailer(TANK);
  await vm.setTrailer('coupleTrailer');
  await registration.setTrailer('AB 2', 'T2', 'sp');
  registration.vehicleCoupleChanged({ event: 'coupleTrailer', dataType: 'No' });
  await expect.poll(() => vm.registeredTrailerRegNo()).toBe('AB 2');
  // The type is empty because T2 has none in the master data. Neither 'tank' of the selected
  // trailer nor 'sp' may remain.
  expect(coupled(page)).toEqual(['T2', 'AB 2', '']);

  registration.coupleStateChanged(stateOf({ vehicleNo: 'V1', trailerNo: 'T1' }));
  await expect.poll(() => vm.registeredTrailerRegNo()).toBe('AB 1');
  expect(vm.currentCouple().trailerNo).toBe('T1');
  // A state that names a vehicle but no trailer uncouples the trailer.
  registration.coupleStateChanged(stateOf({ vehicleNo: 'V1' }));
  await expect.poll(() => vm.registeredTrailerRegNo()).toBe('');
  expect(coupled(page)).toEqual(['', '', '']);
});

test('if several couplings follow one another at once, the last one counts', async () => {
  const { vm, registration, repository } = await opened();
  // Returns the number right after the call, without waiting, so the last state must already count
  // by then.
  const couple = (...trailerNos: string[]) => {
    const states = trailerNos.map((trailerNo) => stateOf({ vehicleNo: 'V1', trailerNo }));
    vm.setCurrentCouple(states, false, true);
    return registration.getTrailerNo();
  };
  expect(couple('T1', '')).toBe('');
  expect(couple('T2')).toBe('T2');
  await expect.poll(() => vm.registeredTrailerRegNo()).toBe('AB 2');
  // The same two kinds of states in the other order: an uncoupling that comes first must not
  // remove the T2 that follows it.
  expect(couple('', 'T2')).toBe('T2');
  const numbers = async () => (await repository.loadTrailerData()).map(({ vehicleNo }) => vehicleNo);
  // The database must end up with T2 alone, whatever the earlier couplings wrote.
  await expect.poll(numbers).toEqual(['T2']);
});

// A toTime empties the slot, unless the action is ADD. A REMOVE without a unit gives undefined
// instead of an empty text, so that it can be told from a slot that is to be emptied.
test.each<[state: Partial<CoupleState>, unitNo: string, slotNo: string | undefined]>([
  [{}, 'L1', 'L1'],
  [{}, '', ''],
  [{ toTime: '2026-01-01T00:00:00Z' }, 'L1', ''],
  [{ action: 'ADD', toTime: '2026-01-01T00:00:00Z' }, 'L1', 'L1'],
  [{ action: 'REMOVE' }, 'L1', ''],
  [{ action: 'REMOVE' }, '', undefined],
])('%o with loading unit "%s" changes the slot to "%s"', (members, unitNo, slotNo) => {
  expect(getSlotNo(stateOf(members), unitNo)).toBe(slotNo);
});

test('the last couple state of a vehicle is applied and stored', async () => {
  const page = await opened();
  const { vm, model, registration, repository, loadingUnits } = page;
  const unit = Object.assign(new LoadingUnit(), { equipmentId: 'L1', checkpoint: 'NEUTRAL' });
  // Only L1 is added. L2 stays unknown, so it cannot be selected and has to appear as search text.
  loadingUnits.addLoadingUnit(unit, 'NEUTRAL');
  const known = stateOf({ vehicleNo: 'V1', trailerNo: 'T1' }, 'L1', 'L2');
  // Two answers are prepared, for the first request and for the one during which the trailer is
  // uncoupled. The third request gets the default, an empty state.
  model.getLastCoupleState.mockResolvedValueOnce(known).mockResolvedValueOnce(known);
  await vm.getLastCoupleState('V1');
  expect([vm.viewSelectedLoadingUnit1(), vm.viewSelectedLoadingUnit2()]).toEqual([unit, undefined]);
  expect([vm.coupledLoadingUnit1(), vm.viewSearchTextLoadingUnit2()]).toEqual(['L1', 'L2']);
  await expect.poll(() => coupled(page)).toEqual(['T1', 'AB 1', 'tank']);
  expect(registration.getCurrentCouple()).toMatchObject({ vehicleNo: 'V1', trailerNo: 'T1' });
  await expect.poll(() => repository.loadPersistantData('lastCoupleState')).toContain('"L2"');

  // The text that the driver is typing stays if the unit is the same.
  vm.viewSearchTextLoadingUnit1('L');
  vm._setCoupleValues('L1', true);
  expect(vm.viewSearchTextLoadingUnit1()).toBe('L');

  // The driver uncouples the trailer while the request is running.
  const asking = vm.getLastCoupleState('V1');
  await vm.setTrailer('decoupleTrailer');
  await asking;
  // The late answer still names T1, but it must not undo what the driver has done since the
  // request began.
  expect([vm.trailerNo(), ...coupled(page)]).toEqual(['', '', '', '']);

  model.sendCoupleState.mockRejectedValueOnce(new Error('disk full'));
  await expect(vm.setCoupleState([stateOf({ action: 'REMOVE' }, 'L1')])).rejects.toThrow('disk full');
  // If the report fails, the caller gets the error and the unit stays coupled on the page.
  expect(vm.coupledLoadingUnit1()).toBe('L1');

  // The back-end knows of no coupling.
  await vm.getLastCoupleState('V1');
  // An empty answer also replaces the stored couple, and the registered trailer is removed with
  // it.
  expect(registration.getCurrentCouple()).toEqual(new CoupleState());
  await expect.poll(() => coupled(page)).toEqual(['', '', '']);
});
