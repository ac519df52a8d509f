import { expect, test } from 'vitest';
import { moment } from '../../../core/date';
import { Address } from '../../data/address';
import { ComObject } from '../../data/comObject';
import { Image } from '../../data/image';
import { SatisfactionRating } from '../../data/satisfactionRating';
import { ChamberData, Sensor } from '../../data/status/chamberData';
import { asSent, createWebService, make } from '../testing/requestTools';

const TIME = '2024-05-17T08:30:00.000Z';
const datetime = moment(TIME);
const photo = (contentType: string) =>
  make(Image, { contentType, datetime, content: 'data:image/jpeg;base64,QUJD' });
const signature = { signerName: 'Eva', signerType: 'CUSTOMER', signatureData: 'data:image/png;base64,QUJD' };
const Signature = { Type: 'PNG', Data: 'QUJD' };
const service = createWebService();

const cases: [what: string, written: unknown, expected: unknown][] = [
  [
    'an addressee, and whether it is active',
    service._genWebServiceComObject(new ComObject({ branch: '1' })),
    { ComId: 'B1', Branch: '1', Active: false },
  ],
  [
    'only an addressee',
    service._genWebServiceComObject(new ComObject({ branch: '1' }), true),
    { ComId: 'B1', Branch: '1' },
  ],
  ['no addressee', service._genWebServiceComObject(null), null],
  [
    'day and time of day',
    service._extractDateList([{ recType: 'R', datetime }]),
    [{ RecType: 'R', Date: TIME, Time: TIME }],
  ],
  [
    'an unknown time',
    service._extractTimestampList([{ recType: 'R', datetime, unknown: 1 }]),
    [{ RecType: 'R' }],
  ],
  [
    'the flag of the first photo of a damage or document',
    service._retrieveFlagFromImages([photo('LABEL'), photo('DOCUMENTCAPTURE'), photo('DAMAGE')]),
    ['DOCUMENT_IMAGE'],
  ],
  ['photos of other things, which have no flag', service._retrieveFlagFromImages([photo('LABEL')]), []],
  [
    'no person or card that has let the driver in',
    service._extractAuthorizationSigner({ type: 'CARD' }),
    null,
  ],
  [
    'the card that has let the driver in',
    service._extractAuthorizationSigner({ type: 'CARD', id: '7' }),
    { Type: 'CARD', Name: '7' },
  ],
  [
    'the signer of exchanged packings, without a signature',
    service._extractSignerOfPackingExchange({ signerOfPackingExchange: { ...signature, signatureData: '' } }),
    { Name: 'Eva', Type: 'CUSTOMER' },
  ],
  ['no payer without a signature', service._extractImmediatePayer({ ...signature, signatureData: '' }), null],
  ['the payer', service._extractImmediatePayer(signature), { Name: 'Eva', Type: 'CUSTOMER', Signature }],
  ['an exchange of packings without details', service._extractPackingExchangeAddInfo({}), {}],
  [
    'the address at which packings were exchanged',
    service._extractPackingExchangeAddInfo({ address: make(Address, { id: 'A' }), remark: '' }),
    { Address: expect.objectContaining({ Id: 'A' }) },
  ],
  [
    'into a chamber',
    service._extractChamber({ chamber: '2' }, 'GROUPAGE_SERVICE_PICKUP'),
    [{ ChamberNo: '2', Direction: 'INPUT' }],
  ],
  [
    'out of a chamber',
    service._extractChamber({ chamber: '2' }, 'GROUPAGE_SERVICE_DELIVERY'),
    [{ ChamberNo: '2', Direction: 'OUTPUT' }],
  ],
  ['no chamber', service._extractChamber({ chamber: '' }, 'GROUPAGE_SERVICE_DELIVERY'), []],
  [
    'a chamber with its sensor',
    service._extractChamberData([make(ChamberData, { id: 3, sensorList: [make(Sensor, { no: 'S' })] })]),
    [
      {
        Chamber: {
          Description: '',
          ExternalNo: '',
          Id: 3,
          No: '',
          SensorList: [expect.objectContaining({ No: 'S' })],
        },
      },
    ],
  ],
  [
    'answers of a customer',
    service._extractSatisfactionRating([
      make(SatisfactionRating, { code: 'A', rating: 0 }),
      make(SatisfactionRating, { code: 'B', rating: 5, remark: 'R', image: [photo('DAMAGE')] }),
    ]),
    [
      { Code: 'A', Rating: 0 },
      { Code: 'B', Rating: 5, Remark: 'R', ImageList: [expect.objectContaining({ Content: 'QUJD' })] },
    ],
  ],
  [
    'a package that was put on a pallet',
    service._extractMasterElement({
      refIdLabel: 'M',
      consolidationStateChanged: { value: 'ADDED', dateTime: datetime },
    }),
    { RefIdLabel: 'M', ConsolidationStateChanged: { Value: 'ADDED', DateTime: TIME } },
  ],
  [
    'a service with its values',
    service._extractExtraServices([{ code: 'LIFT', keyValuePairs: [{ key: 'A', value: 'B' }] }]),
    [{ Code: 'LIFT', KeyValuePairs: [{ Key: 'A', Value: 'B' }] }],
  ],
  ['a pause that does not end by itself', service._extractPauseData({ autoEnd: false }), { AutoEnd: false }],
  [
    'a pause with an invalid time',
    service._extractPauseData({
      start: datetime,
      end: moment.invalid(),
      targetDuration: moment.duration(45, 'minutes'),
    }),
    { Start: TIME, TargetDuration: 'PT45M' },
  ],
  ['the level of a stop', service.mapLevelToServerLevel('tra'), 'TRANSACTION'],
  ['an unknown level', service.mapLevelToServerLevel('master'), 'MASTER'],
];

test.each(cases)('details are converted for requests: %s', (_what, written, expected) => {
  expect(asSent(written)).toEqual(expected);
});
