import { expect, test } from 'vitest';
import { api } from './api';

test('every operation of the back-end has its address', () => {
  const operations = Object.values(api).flatMap((service) => Object.values(service));
  expect(Object.keys(api)).toHaveLength(36);
  expect(operations).toHaveLength(215);
  expect(new Set(operations.map(({ serviceName }) => serviceName)).size).toBe(37);
  expect(api.VehicleCheck.SetVehicleCheckResultList).toEqual({
    httpMethod: 'POST',
    serviceName: 'VehicleCheck/json',
    methodName: 'SetVehicleCheckResultList',
  });
  const downloads = operations.filter(({ httpMethod }) => httpMethod === 'GET');
  expect(downloads.map(({ serviceName, methodName }) => `${serviceName}/${methodName}`)).toEqual([
    'Mdm/web/QoreApkByToken',
    'Mdm/web/QoreApkByVersion',
    'Mdm/web/AppContentByVersion',
    'Mdm/web/downloadPage',
  ]);
});
