import { expect, test } from 'vitest';
import { moment } from '../../core/date';
import { AddressData } from '../data/addressData';
import { Customer } from '../data/customer';
import { GeoFence } from '../data/geoFence';
import { sql } from './sql';
import { startRepository } from './testing/startRepository';

const time = moment('2024-05-17T08:30:00.123Z');
const later = moment('2024-05-17T09:00:00.000Z');
const geoFence = Object.assign(new GeoFence(), { geoCoordinateList: [{ latitude: 48.4, longitude: 10 }] });

test('addresses are kept by type, and read back as they were', async () => {
  const repository = await startRepository();
  const create = (addrType: string, addrId: string, more: Partial<AddressData> = {}) =>
    Object.assign(new AddressData(), { addrType, addrId, latitude: 1.5, longitude: 0 }, more);
  const full = create('hub', '1', {
    ...{ name1: "Müller's", liftRequired: true, remark1: 'ring twice', geoFence },
    addressGroups: [{ id: '1', name: 'N', label: 'L' }],
  });
  await repository.updateAddressMasterData(
    [create('hub', '1'), create('depot', '1'), create('x', '1')],
    time,
  );
  await repository.updateAddressMasterData([full], later);

  const [loaded] = await repository.loadAddressMasterData(['hub']);
  expect(loaded).toMatchObject({
    name1: "Müller's",
    liftRequired: true,
    remark1: 'ring twice',
    latitude: 1.5,
  });
  expect(loaded.geoFence).toEqual(geoFence);
  expect(loaded.addressGroups).toEqual(full.addressGroups);
  expect(await repository.loadAddressMasterData(['hub', 'x'])).toHaveLength(2);
  expect(await repository.loadAddressMasterData([])).toHaveLength(3);
  expect(await repository.loadLastAddressMasterDataUpdateDateTime('hub')).toEqual(later);
  await repository.deleteAddressMasterData('hub');
  expect(await repository.loadLastAddressMasterDataUpdateDateTime('hub')).toBeUndefined();

  const pairs = JSON.stringify({ geoCoordinateList: [[48.4, 10], { latitude: 1, longitude: 2 }] });
  await repository.write(
    sql`UPDATE md_address_data SET geo_fence = ${pairs}, json_obj = '{}' WHERE addr_type = 'x'`,
  );
  expect((await repository.loadAddressMasterData(['x']))[0].geoFence?.geoCoordinateList).toEqual([
    { latitude: 48.4, longitude: 10 },
    { latitude: 1, longitude: 2 },
  ]);
});

test('customers are kept by id', async () => {
  const repository = await startRepository();
  const tourMasterData = [{ no: '1', label: 'L' }] as Customer['tourMasterData'];
  const customers = ['1', '2'].map((id) => Object.assign(new Customer(), { id, name1: 'A', tourMasterData }));
  await repository.updateCustomerMasterData(customers, time);
  expect(await repository.loadCustomerMasterData(['2'])).toMatchObject([
    { id: '2', name1: 'A', tourMasterData },
  ]);
  expect(await repository.loadLastCustomerMasterDataUpdateDateTime()).toEqual(time);
  await repository.deleteCustomerMasterData();
  expect(await repository.loadCustomerMasterData()).toEqual([]);
});

test('other master data is kept by type and id; an update with a faulty element changes nothing', async () => {
  const repository = await startRepository();
  const element = { id: '1', text: 'first' };
  await repository.updateAnonymousMasterData('a', [element, { id: '2' }], time);
  await repository.updateAnonymousMasterData('b', [element], later);
  const faulty = [{ id: '1', text: 'second' }, {} as { id: string }];
  await expect(repository.updateAnonymousMasterData('a', faulty, later)).rejects.toThrow();
  expect(await repository.loadAnonymousMasterData('a', ['1'])).toEqual([
    { type: 'a', id: '1', content: element },
  ]);
  expect(await repository.loadLastAnonymousMasterDataUpdateDateTime('a')).toEqual(time);
  expect(await repository.loadAnonymousMasterData('a', [])).toHaveLength(2);
  await repository.deleteAnonymousMasterData('a');
  expect(await repository.loadAnonymousMasterData()).toHaveLength(1);
});
