/*
 * Checks the table of web service methods: the verb and service path that it holds for a call and
 * for a download, and that the development back-end answers no method which the table lacks.
 */
import { expect, test } from 'vitest';
import { operations } from '../../../backend/operations';
import { api } from './api';

test('operations are called by POST, downloads by GET', () => {
  expect(api.VehicleCheck.SetVehicleCheckResultList).toEqual({
    httpMethod: 'POST',
    serviceName: 'VehicleCheck/json',
    methodName: 'SetVehicleCheckResultList',
  });
  expect(api.Mdm.QoreApkByToken).toEqual({
    httpMethod: 'GET',
    serviceName: 'Mdm/web',
    methodName: 'QoreApkByToken',
  });
});

test('the app knows every method that the development back-end answers', () => {
  const known = new Set(Object.values(api).flatMap(Object.keys));
  // Only the part after the last slash is compared, not the service.
  const answered = Object.keys(operations).map((name) => name.split('/').at(-1)!);
  expect(answered.filter((method) => !known.has(method))).toEqual([]);
});
