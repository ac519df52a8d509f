import { beforeEach, expect, test } from 'vitest';
import { api } from './api';
import { WebServiceClient } from './client';
import { startTestBackend } from './testing/startTestBackend';

const CHECK = 'VehicleCheck/json/SetVehicleCheckResultList';
const { SetVehicleCheckResultList } = api.VehicleCheck;

let client: WebServiceClient;
beforeEach(() => {
  client = new WebServiceClient();
});

test('a request says which device sends it, and gives the whole answer', async () => {
  const backend = await startTestBackend({ [CHECK]: () => ({ Result: 'saved' }) }, { client });
  client.setDeviceNo('4711');
  client.setUniqueDeviceNo('U1');
  const params = { Reqdata: { Text: 'ä'.repeat(500) }, RequestBasisData: { UniqueRequestId: 'R1' } };
  const answer = await client.request(SetVehicleCheckResultList, params);
  expect(answer).toMatchObject({ ResponseData: { StatusName: 'OK' }, Result: 'saved' });
  expect(backend.requests).toMatchObject([
    {
      operation: CHECK,
      parameters: {
        Reqdata: params.Reqdata,
        RequestBasisData: {
          Device: { No: '4711', UniqueNo: 'U1', Type: 'QORE' },
          InterfaceVersion: 2,
          Language: 'DE',
          Source: 'QORE',
          UniqueRequestId: 'R1',
        },
      },
    },
  ]);
});
