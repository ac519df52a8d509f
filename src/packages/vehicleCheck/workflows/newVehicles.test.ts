import { observable } from 'knockout';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { MasterDataEntry } from '../../../masterData/mdArrayManager';
import type { BaseVm } from '../../../viewmodel/baseVm';
import { makeNewVehicles } from './newVehicles';

const OTHER = { RegistrationNo: 'T-TT 2' };

test.each<[what: string, known: MasterDataEntry[], answer: MasterDataEntry[] | 'silent', result: unknown]>([
  ['is not in the list of the back-end', [], [OTHER], 'notAllowed'],
  ['is new there', [OTHER], [OTHER, { RegistrationNo: 'T-TT 1' }], false],
  ['is unknown, but so are all others', [], 'silent', false],
  ['is unknown where the network is silent', [OTHER], 'silent', 'notAllowed'],
])('a typed trailer that %s', async (_, known, answer, result) => {
  vi.useFakeTimers();
  onTestFinished(() => {
    vi.useRealTimers();
  });
  let vehicles = known;
  const requestVehicleMasterData = vi.fn(async () => {
    if (answer === 'silent') await new Promise(() => undefined);
    else vehicles = answer;
  });
  const { checkCoupleNewTrailerVehicleData } = makeNewVehicles({
    registration: {
      checkTrailerMasterData: true,
      trailerRegNo: observable('T-TT 1'),
      findTypedTrailer: (plate: string) => vehicles.find(({ RegistrationNo }) => RegistrationNo === plate),
    },
    software: { requestVehicleMasterData },
    mdVehicle: { getData: () => vehicles },
    settings: () => ({ vehicleData: {} }),
  } as unknown as BaseVm);
  const checking = checkCoupleNewTrailerVehicleData();
  await vi.advanceTimersByTimeAsync(3000);
  expect(await checking).toBe(result);
  expect(requestVehicleMasterData).toHaveBeenCalledTimes(1);
});
