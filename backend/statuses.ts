import type { StatusMasterData } from '../src/masterData/mdStatusTable';

const done = { orderState: 1100, followUpGroup: 'OK' };
const moved = { flags: { movement: true } };

/** A task is done ("C50") when everything below it has ended, and in progress ("BEG") when a part of it has ended. */
const followUpRules = [
  { rule: 'OK == items', status: ['C50'], def: 'C50' },
  { rule: 'OK > 0', status: ['BEG'], def: 'BEG' },
];

const level = (flags: object = {}, inheritance: Record<string, string> = {}) => ({
  status: {
    ACP: { text: 'Accepted', base: { orderState: 1010 } },
    BEG: { text: 'Begun', base: { orderState: 1050 } },
    ANK: { text: 'Arrived', base: { orderState: 1050 }, inheritance },
    C50: { text: 'Delivered', base: done, server: moved, flags: { done: true, ...flags }, inheritance },
    C60: { text: 'Refused', base: { orderState: 1095, followUpGroup: 'OK' }, flags: { done: true } },
  },
  followUpRules,
});

const checkpoint = () => ({
  PROCESS: level(),
  TRANSACTION: level({}, { JOB: 'transaction.currentStatus.value', UNIT: "job ? 'C50' : ''" }),
  JOB: level({ signature: 'optional', remark: 'optional' }),
  UNIT: level({ remark: 'optional', image: { acquire: 'optional', rule: 'damage' } }),
});

/** The statuses that a company would configure for its tours. */
export const statusMasterData: StatusMasterData = {
  NEUTRAL: checkpoint(),
  GROUPAGE_SERVICE_DELIVERY: checkpoint(),
  GROUPAGE_SERVICE_PICKUP: checkpoint(),
};
