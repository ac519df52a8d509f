/*
 * Checks how statuses work out what the driver still has to enter, how they are copied and
 * compared, and how they keep group flags and customer references. The edit-state cases come from
 * a table: each sets the flags, lets a callback change the status or target of a new job, and
 * recalculates before the result is read. The copy tests compare first and change the copy
 * afterwards, since a copy shares some members with its source.
 */
import { expect, test } from 'vitest';
import { Image } from '../image';
import { Packing } from '../packing';
import { Job } from '../task/job';
import { JobStatus } from './jobStatus';
import type { BaseTaskStatus } from './taskStatus';
import { TransactionStatus } from './transactionStatus';
import { UnitStatus } from './unitStatus';

const photo = (contentType: string) => Object.assign(new Image(), { contentType });

/** Each case has the flags of the status definition, the driver's entry, and all edit states that are then not "no". */
const demands: [flags: object, act: (status: JobStatus, target: JobStatus) => void, states: object][] = [
  [{ remark: 'call' }, () => undefined, { editStateRemark: 'call' }],
  [{ remark: 'call' }, (status) => Object.assign(status, { remark: 'x' }), { editStateRemark: 'acquired' }],
  [
    { image: { acquire: 'mandatory' }, goodsImage: { acquire: 'optional' } },
    (status) => Object.assign(status, { image: [photo('GOODS')] }),
    { editStateImage: 'mandatory', editStateGoodsImage: 'acquired' },
  ],
  [{ posInfo: 'optional' }, () => undefined, { editStatePositionInfo: 'optional' }],
  [
    { posInfo: 'optional' },
    (_, target) => target.flagList.push('CAPTURE_POSITION_INFO'),
    { editStatePositionInfo: 'mandatory' },
  ],
  [
    { packing: { data: 'mandatory', noData: 'optional', remark: 'call' } },
    (_, target) => Object.assign(target, { packing: [new Packing()] }),
    { editStatePacking: 'mandatory', editStatePackingRemark: 'call' },
  ],
  [{ packing: { data: 'mandatory', noData: 'optional' } }, () => undefined, { editStatePacking: 'optional' }],
  [{ packing: 'call' }, () => undefined, { editStatePacking: 'call' }],
  [
    { payment: { data: 'mandatory', noData: 'no' } },
    (status) => Object.assign(status, { payment: [] }),
    { editStatePayment: 'acquired' },
  ],
  [{ dataEdit: 'call' }, (status) => Object.assign(status, { weight: 0 }), { editStateJobData: 'acquired' }],
  [
    { waitingTime: 'call', extraServices: { acquire: 'optional' } },
    (status) => status.timestampList.push({ recType: 'WAITING_PERIOD_END', datetime: status.datetime }),
    { editStateWaitingTime: 'acquired', editStateExtraServices: 'optional' },
  ],
];

test.each(demands)('with the flags %j, a status demands what is missing', (flags, act, states) => {
  // A whole job is needed because some demands also depend on the target: CAPTURE_POSITION_INFO in
  // its flagList turns an optional position info into a mandatory one.
  const job = new Job();
  job.currentStatus.master = { flags };
  act(job.currentStatus, job.target);
  // The setters of remark and image recalculate their own states, but a push into flagList or
  // timestampList calls no setter, so everything is recalculated here.
  job.currentStatus.calcEditState();
  const entries = Object.entries(job.currentStatus).filter(([name]) => name.startsWith('editState'));
  // The exact count keeps a state from dropping out unnoticed, because a missing entry would pass
  // the next check just like a "no".
  expect(entries).toHaveLength(14);
  expect(Object.fromEntries(entries.filter(([, state]) => state !== 'no'))).toEqual(states);
  expect(job.currentStatus.clone()).toMatchObject(states);
});

test('the edit states of a status add up to the strongest demand', () => {
  // Gives the states to the names in order and leaves the rest at "no". UnitStatus counts just the
  // four states of its base class.
  const summary = (...states: string[]) => {
    const names = ['editStateRemark', 'editStateImage', 'editStateDocImage', 'editStateGoodsImage'];
    return Object.assign(
      new UnitStatus(),
      Object.fromEntries(states.map((state, index) => [names[index], state])),
    ).getCumulativeEditState();
  };
  // A lone "acquired" adds up to "optional", while "call" outranks "acquired" and "mandatory"
  // outranks "call".
  expect([summary(), summary('acquired'), summary('call', 'acquired'), summary('call', 'mandatory')]).toEqual(
    ['no', 'optional', 'call', 'mandatory'],
  );
  expect(new JobStatus().getEditStateCount()).toMatchObject({ sum: 14, no: 14 });
});

test('a cloned status shares photos, reasons and definition, and copies everything that is changed in place', () => {
  const source = new JobStatus();
  source.image = [photo('DAMAGE')];
  source.addInfo.signerName = 'Ada';
  source.dispatcher.city = 'Kassel';
  source.keyValuePairs.pallets = { type: 'number', value: 3 };
  source.callData = {};
  const copy = source.clone();
  expect(copy).toEqual(source);
  // These are compared by identity: a change inside one of them shows in both source and copy, so
  // it has to be replaced instead.
  for (const name of ['image', 'reasonCode', 'master', 'callData'] as const)
    expect(copy[name]).toBe(source[name]);

  // The changes are made inside the copy's members, because assigning new objects to the copy
  // would leave the source alone even if they were shared.
  copy.flagList.push('NEW');
  copy.addInfo.signerName = 'Bob';
  copy.dispatcher.city = 'Ulm';
  copy.keyValuePairs.pallets!.value = 4;
  expect(source).toMatchObject({ flagList: [], keyValuePairs: { pallets: { value: 3 } } });
  expect([source.addInfo.signerName, source.dispatcher.city]).toEqual(['Ada', 'Kassel']);
});

test('a value that a status never needed reads as empty, and is neither stored nor copied', () => {
  const status = new TransactionStatus();
  // This has to come before the first read of the address, since that read creates it and later
  // clones then have one too.
  expect(JSON.parse(JSON.stringify(status.clone()))).not.toHaveProperty('address');
  expect(status.address.city).toBe('');
  status.address.city = 'Ulm';
  expect(JSON.parse(JSON.stringify(status.clone())).address._city).toBe('Ulm');
});

test('changes are listed by the paths of their fields', () => {
  const [before, after] = [new JobStatus(), new JobStatus()];
  before.flagList = ['A', 'B'];
  after.flagList = ['B', 'A'];
  after.addressee.city = 'Ulm';
  const changes = before.changesTo(after, 'target.');
  expect(Object.keys(changes).sort()).toEqual([
    'target.addressee',
    'target.addressee.city',
    'target.flagList',
  ]);
  // A new order counts as a change, but ['A', 'B'] and ['B', 'A'] have the same entries, so
  // nothing is added or removed.
  expect(changes['target.flagList']).toMatchObject({ added: [], removed: [] });
});

test('group flags are stored as bits, and unknown names are ignored', () => {
  const status: BaseTaskStatus = new UnitStatus();
  status.groupFlags = ['INTERNAL', 'DELETED', 'unknown'];
  // 36 is 4 + 32, the bits of the two known names. In the 37 below, the extra 1 stands for
  // CUSTOMER_DONE.
  expect(status.getGroupFlagsIntegerValue()).toBe(36);
  status.convertIntegerValueToGroupFlags(37);
  expect(status.groupFlags).toEqual(['CUSTOMER_DONE', 'INTERNAL', 'DELETED']);
});

test('a new reference is added, or replaces all of its kind, or changes nothing, as the caller wants', () => {
  const ids = (...options: boolean[]) => {
    const status = new JobStatus();
    status.customerRefList = ['1', '2', '3'].map((customerRefId) => ({
      recType: 'CUSTOMNO',
      customerRefId,
      scan: true,
    }));
    status.setCustomerRefId('CUSTOMNO', 'new', ...options);
    return status.getCustomerRefId('CUSTOMNO');
  };
  // Starting from three references, no options append the new one, true puts it in place of all
  // three, and true with false keeps the old three.
  expect([ids(), ids(true), ids(true, false)]).toEqual([['1', '2', '3', 'new'], ['new'], ['1', '2', '3']]);
});
