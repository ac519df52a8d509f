import type { StatusMasterData } from '../src/masterData/mdStatusTable';

const done = { orderState: 1100, followUpGroup: 'OK' };
const moved = { flags: { movement: true } };

/** Once all below has come to an end, the task is done; before, it is in work. */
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

/** What a dispatcher would configure for the tours of the development back-end. */
export const statusMasterData: StatusMasterData = {
  NEUTRAL: checkpoint(),
  GROUPAGE_SERVICE_DELIVERY: checkpoint(),
  GROUPAGE_SERVICE_PICKUP: checkpoint(),
};
