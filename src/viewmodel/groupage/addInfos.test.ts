// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { Container } from '../../core/dependencyInjection';
import { MdSettings } from '../../masterData/mdSettings';
import { GeoPosition } from '../../model/data/geoPosition';
import type { GroupageVm } from '../groupageVm';
import { startTour } from './testing/startTour';

let vm: GroupageVm;
beforeEach(async () => {
  // The distance stands in for a typed mileage, so 4200 is what the last test expects in each
  // record.
  vm = (await startTour()).openModule({}, { getPositionDistance: () => 4200 });
  await vm.getData('tra', 'T4711-1', ['pro', 'tra', 'job', 'uni']);
  // A fixed, empty position keeps the records independent of the device.
  vi.spyOn(vm.geoModule, 'currentPosition').mockReturnValue(new GeoPosition());
});

/** Fills in the form like a driver. */
function sign(name: string, type = 'signer', isSigned = true): void {
  vm.signerName(name);
  // The picture and its length are set together, so an unsigned form has neither.
  vm.signature(isSigned ? `picture of ${name}` : '');
  vm.signatureLength(isSigned ? 20 : 0);
  vm.addSigner(type, '', true);
}

test('an empty form adds no signer, and a name gets its salutation', () => {
  // A name without a signature is not enough to be added.
  sign('X', 'signer', false);
  expect(vm.signerList).toEqual([]);
  vm.signerSalutation('Ms');
  vm.signerAuthorizationCode('17');
  sign('linde');
  sign('berg', 'coSigner');
  expect(vm.signerList).toMatchObject([
    { signerName: 'Ms Linde', signerType: 'CUSTOMER', signerAuthorizationCode: '17' },
    { signerName: 'Ms Berg', signerType: 'EMPLOYEE', addInfoType: 'coSigner' },
  ]);
  // The salutation and the capital letter are both in the list, but the field itself only gets the
  // capital letter. Otherwise, the salutation could be added twice.
  expect(vm.signerName()).toBe('Berg');
});

test('each consignment gets the details of the signer that its status demands, and shares the record if possible', () => {
  const [first, second, third, ...none] = vm.data().job();
  expect(none).toEqual([]);
  // The first two demand the same details and can share a record. The third asks for a signer but
  // no signature, so it needs a record of its own.
  for (const job of [first!, second!]) job.currentStatus.master = { flags: { signature: 'mandatory' } };
  third!.currentStatus.master = { flags: { signature: 'no', signer: 'optional' } };
  sign('Linde');
  sign('Berg', 'coSigner');
  // The mileage is typed with a dot between the thousands and a unit, and has to be stored as the
  // number 412350.
  const append = (level: string) =>
    vm.appendAddInfoToStatus(level, false, true, true, true, false, false, false, true, null, false, {
      mileage: '412.350 km',
    });
  expect(append('job')).toBe(true);
  const [one, two, three] = [first, second, third].map((job) => job!.currentStatus.addInfo);
  expect(one).toMatchObject({
    signerName: 'Linde',
    signatureData: 'picture of Linde',
    mileage: 412_350,
    coSignerList: [{ signerName: 'Berg', signatureData: 'picture of Berg' }],
  });
  expect(one!.refId).not.toBe('');
  // toBe compares identity: both consignments must hold the very same object, not just equal ones.
  expect(two).toBe(one);
  expect(three).toMatchObject({ signerName: 'Linde', signatureData: '' });

  // With this flag, nothing is appended to the consignment: the result is false and the earlier
  // record stays in place.
  first!.currentStatus.groupFlags.push('INTERNAL');
  expect(
    vm.appendAddInfoToStatus(
      'job',
      false,
      false,
      false,
      true,
      false,
      false,
      false,
      false,
      null,
      false,
      null,
      [first!],
    ),
  ).toBe(false);
  expect(first!.currentStatus.addInfo).toBe(one);
});

test('data that the settings add to a status are not shared with other tasks', () => {
  // The texts are expressions that are evaluated for each consignment. The second one is
  // incomplete on purpose and must not keep the first from being added.
  const anonymousData = {
    place: { statusAddInfo: { job: '({ of: item.target.refIdLabel })' } },
    broken: { statusAddInfo: { job: '1 +' } },
  };
  Container.get(MdSettings).overrideSettings({ core: { groupage: { anonymousData } } });
  const append = () => vm.appendAddInfoToStatus('job', false, false, false, true);
  append();
  // A consignment can share the record of another one, for example after it has inherited its status.
  const [first, second] = vm.data().job();
  // Both consignments now hold one object. If the next call wrote into it, the label of one would
  // also appear at the other.
  second!.currentStatus.addInfo = first!.currentStatus.addInfo;
  append();
  const labelsOf = vm
    .data()
    .job()
    .map(({ currentStatus, target }) => [
      (currentStatus.addInfo.anonymous as { listFromConfig: { place: { of: string } } }).listFromConfig.place
        .of,
      target.refIdLabel,
      currentStatus.addInfo.mileage,
    ]);
  // Each consignment must carry its own label, which fails as soon as two of them still share a
  // record.
  expect(labelsOf.every(([place, label, mileage]) => place === label && mileage === 4200)).toBe(true);
});
