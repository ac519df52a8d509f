/** Runs in the page: stores a check as the app does when the driver has signed it. */
import { observable } from 'knockout';
import { moment } from '../../src/core/date';
import { Image } from '../../src/model/data/image';
import { Registration } from '../../src/model/data/registrationRecord';
import { VehicleCheckResult } from '../../src/model/data/vehicleCheckResult';
import { VehicleCheckStatus } from '../../src/model/data/vehicleCheckStatus';
import { SetVehicleCheckResultTask } from '../../src/model/webservice/task/wsqTaskSetVehicleCheckResult';
import { createWebService, make } from '../../src/model/webservice/testing/requestTools';
import { openRepository } from '../browser/entries';

/** The number of bytes of a photo with 1024 x 768 pixels from the camera of a phone. */
const PHOTO_LENGTH = 200_000;

export const makePhoto = () => {
  const bytes = new Uint8Array(PHOTO_LENGTH);
  // Browsers refuse to create more random values at once.
  for (let start = 0; start < bytes.length; start += 65536)
    crypto.getRandomValues(bytes.subarray(start, start + 65536));
  const text = Array.from(bytes, (byte) => String.fromCharCode(byte)).join('');
  return make(Image, { content: `data:image/jpeg;base64,${btoa(text)}` });
};

const makeDefect = () =>
  Object.assign(new VehicleCheckStatus(moment(), 'TYRE'), {
    image: [makePhoto()],
    damageStatus: observable('ADDED'),
  });

/** Returns the milliseconds until the check is on the disk. */
export async function storeCheck(photos: number): Promise<number> {
  const repository = await openRepository();
  createWebService();
  const check = new VehicleCheckResult();
  check.createNewVehicleType('truck').status(Array.from({ length: photos }, makeDefect));

  const start = performance.now();
  const { type, parameters } = SetVehicleCheckResultTask.create(check, new Registration());
  await repository.saveWebserviceTask(type, parameters);
  return performance.now() - start;
}
