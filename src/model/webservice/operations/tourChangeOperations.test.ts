/*
 * Checks which operation each change of a tour is sent to and what its request contains, and that
 * training mode sends nothing. Both tests run over one table of calls, so a new row is covered by
 * both. The rows share one web service, whose training mode is switched off again after each test.
 */
import { afterEach, expect, test } from 'vitest';
import { dayTour } from '../../../../backend/tours';
import { moment } from '../../../core/date';
import { Container } from '../../../core/dependencyInjection';
import { WebServiceMapper } from '../../../core/objectMapper';
import { ComObject } from '../../data/comObject';
import { Registration } from '../../data/registrationRecord';
import { makeTourTasks } from '../../data/testing/tourTasks';
import { mappings } from '../mapping';
import { askBackend } from '../testing/askBackend';
import { createProcessing } from '../testing/createProcessing';
import { createWebService, make } from '../testing/requestTools';
import { startTestBackend } from '../testing/startTestBackend';

const webService = createWebService();
Container.get(WebServiceMapper).initialize([mappings]);
// The service is shared, so training mode left on would keep the calls of later tests from being
// sent.
afterEach(() => webService.setTrainingMode(false));

const TIME = '2024-05-17T08:30:00.000Z';
const addressee = new ComObject({ branch: '12' });
const hostAddressee = { ComId: 'B12', Branch: '12', Active: false };
const registration = make(Registration, { deviceId: '4711' });
const tour = makeTourTasks([dayTour]);
const work = [createProcessing(tour, { 'T4711-1': { value: 'ATCL' } }, ['T4711-1'])];
/**
 * The interface steers `setGroupageStatus` to another service. `addAndSetGroupageServiceStatus`
 * gets the same options but is sent to `OrderData` regardless.
 */
const partner = { interface: 'DirectHostInterface', directHostId: 'X' };
const pickup = { processRefIdLabel: 'L', processRefId: 'R', destinationComObj: addressee };

const end = (Level: string, MappingId: string, Checkpoint: string) => ({ Level, MappingId, Checkpoint });
const tourEnd = end('PROCESS', 'T4711', 'NEUTRAL');
const stopEnd = (id: string) => end('TRANSACTION', id, 'GROUPAGE_SERVICE_DELIVERY');
/**
 * Expected twice below: each stop adds an entry for its tour, even if two stops belong to the same
 * one.
 */
const reroutedTour = { ComObj: hostAddressee, MappingId: 'T4711', Checkpoint: 'NEUTRAL' };

/**
 * The body for statuses depends on the interface: `OrderData` takes a bare list of {
 * GroupageService }, while the other two take the list in `StatusData`. The direct host also needs
 * its id.
 */
const calls: [operation: string, call: () => Promise<unknown>, reqdata: object][] = [
  [
    'OrderData/json/AddAndSetGroupageServiceStatus',
    () => webService.addAndSetGroupageServiceStatus(work, addressee, 'Ada', TIME, registration, partner),
    {
      AddGroupageService: expect.objectContaining({ Timestamp: TIME }),
      SetGroupageServiceStatus: [
        expect.objectContaining({
          TransactionElementList: [expect.objectContaining({ MappingId: 'T4711-1', _ProRefId: 'RT4711' })],
        }),
      ],
    },
  ],
  [
    'OrderData/json/SetGroupageServiceStatusList',
    () => webService.setGroupageStatus(work, null, registration, 'R1'),
    [{ GroupageService: expect.anything() }],
  ],
  [
    'GroupageServiceDirectHost/json/SetGroupageServiceStatusList',
    () => webService.setGroupageStatus(work, partner, registration),
    { StatusData: [expect.anything()], DirectHostId: 'X' },
  ],
  [
    'OrderManagementProcessing/json/SetGroupageServiceStatusList',
    () => webService.setGroupageStatus(work, { interface: 'OrderManagementProcessing' }, registration),
    { StatusData: [expect.anything()] },
  ],
  [
    'OrderData/json/RerouteGroupageService',
    () => webService.rerouteGroupageService(tour.tra().slice(0, 2), addressee, moment(TIME)),
    {
      GroupageService: {
        ...{ Timestamp: TIME, Source: 'QORE' },
        MappingElementList: ['T4711-1', 'T4711-2'].map((id) => ({ Parent: tourEnd, Child: stopEnd(id) })),
        ProcessElementList: [reroutedTour, reroutedTour],
        TransactionElementList: ['T4711-1', 'T4711-2'].map((id) => ({ MappingId: id, TaskId: id })),
      },
    },
  ],
  [
    'OrderData/json/RerouteUnassignedPickup',
    () => webService.rerouteUnassignedDataForProcess(pickup),
    { DestinationProcessRefIdLabel: 'L', SourceProcessRefId: 'R', DestinationComObj: hostAddressee },
  ],
];

test.each(calls)('changes are sent at once to %s', async (operation, call, Reqdata) => {
  // `toMatchObject` ignores additional members, so the rows list just what matters. Lists must
  // still have the same length.
  expect(await askBackend(call, operation)).toMatchObject({ asked: operation, body: { Reqdata } });
});

test('in training mode, no changes are sent', async () => {
  const backend = await startTestBackend();
  webService.setTrainingMode(true);
  // `rerouteGroupageService` doesn't check the training mode itself but relies on `readTours`, so
  // this loop covers that path too.
  for (const [, call] of calls) await call();
  expect(backend.requests).toEqual([]);
});
