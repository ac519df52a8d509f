import { observable } from 'knockout';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { MasterDataEntry } from '../../../masterData/mdArrayManager';
import type { BaseVm } from '../../../viewmodel/baseVm';
import { makeNewVehicles } from './newVehicles';

const OTHER = { RegistrationNo: 'T-TT 2' };

test.each<[what: string, known: MasterDataEntry[], answer: MasterDataEntry[] | 'silent', result: unknown]>([
  ['is refused if the back-end does not know it', [], [OTHER], 'notAllowed'],
  ['is accepted if the back-end has added it', [OTHER], [OTHER, { RegistrationNo: 'T-TT 1' }], false],
  ['is accepted if the device knows no vehicles at all', [], 'silent', false],
  ['is refused if it is unknown and there is no answer', [OTHER], 'silent', 'notAllowed'],
])('a typed trailer %s', async (_, known, answer, result) => {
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
      // Reads the list at the time of the call, so the second check sees what the request has
      // brought.
      findTypedTrailer: (plate: string) => vehicles.find(({ RegistrationNo }) => RegistrationNo === plate),
    },
    software: { requestVehicleMasterData },
    mdVehicle: { getData: () => vehicles },
    settings: () => ({ vehicleData: {} }),
  } as unknown as BaseVm);
  // Not awaited yet: with a silent back-end, it ends only once the clock below has moved by the
  // 3000 ms of ANSWER_TIMEOUT.
  const checking = checkCoupleNewTrailerVehicleData();
  await vi.advanceTimersByTimeAsync(3000);
  expect(await checking).toBe(result);
  expect(requestVehicleMasterData).toHaveBeenCalledTimes(1);
});
