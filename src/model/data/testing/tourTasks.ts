/** Makes tours as a device has them after it has received them. */
import {
  depot,
  type Place,
  type PlannedCarriers,
  type PlannedConsignment,
  type PlannedPackage,
  type PlannedStop,
  type PlannedTour,
} from '../../../../backend/tours';
import { moment } from '../../../core/date';
import { Address } from '../address';
import { DangerousGoods } from '../dangerousGoods';
import { GroupageSet } from '../groupage/groupageSet';
import type { Task } from '../groupage/taskTypes';
import { Packing } from '../packing';
import { Payment } from '../payment';
import { PositionInfo } from '../positionInfo';
import type { Appointment } from '../status/jobStatus';
import { Job } from '../task/job';
import { Process } from '../task/process';
import { Relation } from '../task/relation';
import { Transaction } from '../task/transaction';
import { Unit } from '../task/unit';

/**
 * The members are assigned after the constructor has run, so they replace the defaults that the
 * class has set. This needs a class whose constructor takes no arguments.
 */
const make = <Made extends object>(type: new () => Made, members: Partial<Made>): Made =>
  Object.assign(new type(), members);

/**
 * Evaluated once when the module loads, whereas `at` takes the current day at each call.
 */
const today = moment().startOf('day');

/** "08:30" of today. */
const at = (time: string) => moment(time, 'HH:mm');

/**
 * The plan's id serves as both `id` and `matchcode`. The fields of `place` are spread first, so
 * the members named here win over fields of the same name.
 */
const toAddress = ({ id, name, ...place }: Place): Address =>
  make(Address, { ...place, id, matchcode: id, name1: name, valid: true });

/**
 * A missing list gives an empty one, so a stop without carriers needs no special case.
 */
const toPacking = (carriers: PlannedCarriers[] = []): Packing[] =>
  carriers.map(({ id, exchange, deliver, return: back }) =>
    make(Packing, { packingId: id, exchange, deliver, return: back }),
  );

/**
 * One time makes a fixed appointment, two make a period: ['08:30'] gives FIX at 08:30, and
 * ['08:00', '10:00'] gives PERIOD with a single entry from 08:00 to 10:00.
 */
function toAppointment([from, to]: NonNullable<PlannedConsignment['appointment']>): Appointment {
  if (!to) return { checkpoint: '', recType: 'FIX', dateTime: at(from) };
  return { checkpoint: '', recType: 'PERIOD', period: [{ dateTime1: at(from), dateTime2: at(to) }] };
}

/** Adds a task to a set, below its parent. If the set already has a task with this id, that one is returned. */
function place<Placed extends Task>(set: GroupageSet, task: Placed, id: string, parent?: Task): Placed {
  // The relation is added even if the set already has a task with this id. That is how a task gets
  // a second parent.
  if (parent) set.addRel(new Relation(parent.taskRefId, id), parent.getLevel());
  // One id from the plan fills three members, and two more get it with a prefix: 'J1' gives the
  // refId 'RJ1' and the taskGroupId 'GJ1'.
  const ids = { _id: id, taskRefId: id, hostTaskRefId: id, refId: `R${id}`, taskGroupId: `G${id}` };
  return set.addItem(Object.assign(task, ids)) as Placed;
}

/** Makes a task with the back-end's plan, on which no work was done yet. */
function begin<Begun extends Task>(type: new () => Begun, checkpoint: string, plan: object): Begun {
  const task = make(type, { checkpoint } as Partial<Begun>);
  // The plan is merged only into the result of this `createStatus` call. The current status in the
  // next line comes from a call of its own and is not given the plan.
  task.target = Object.assign(task.createStatus(today, 'ADD'), plan) as never;
  task._currentStatus(task.createStatus(today, 'ADD'));
  return task;
}

const makeTour = ({ no, vehicleNo, start, end }: PlannedTour): Process =>
  begin(Process, 'NEUTRAL', {
    refIdLabel: no,
    positionNo: 1,
    tourInfo: { startTime: at(start), endTime: at(end), origin: null },
    loadingUnitList: [{ no: vehicleNo, type: 'TRUCK', subType: '', position: '1', fillingLevel: '' }],
  });

/**
 * The position is written twice, into the planned data and onto the task itself. The arrival time
 * goes only onto the task.
 */
const makeStop = (stop: PlannedStop, refIdLabel: string, positionNo: number): Transaction =>
  Object.assign(
    begin(Transaction, stop.checkpoint, {
      refIdLabel,
      positionNo,
      address: toAddress(stop.place),
      packing: toPacking(stop.carriers),
    }),
    { positionNo, etaData: { eta: at(stop.arrival) } },
  );

function makeJob(consignment: PlannedConsignment, { checkpoint, place: customer }: PlannedStop): Job {
  const { id, label, packages, appointment, payments = [], carriers, dangerousGoods: goods } = consignment;
  // The sum is used for the job and for its only position: packages of 10 and 20 give 30, and a
  // job without packages gives 0.
  const weight = packages.reduce((sum, unit) => sum + unit.weight, 0);
  // A pickup runs from the customer to the depot. With every other checkpoint, the goods go from
  // the depot to the customer.
  const [from, to] = checkpoint === 'GROUPAGE_SERVICE_PICKUP' ? [customer, depot] : [depot, customer];
  return begin(Job, checkpoint, {
    refIdLabel: label,
    weight,
    unitCounter: packages.length,
    dispatcher: toAddress(from),
    addressee: toAddress(to),
    appointmentList: appointment ? [toAppointment(appointment)] : [],
    ...(payments.length > 0 && { payment: payments.map((payment) => make(Payment, payment)) }),
    ...(carriers && { packing: toPacking(carriers) }),
    positionInfo: [
      make(PositionInfo, {
        id: `P${id}`,
        weight,
        numberOfPackaging: packages.length,
        dangerousGoodsList: goods
          ? [
              make(DangerousGoods, {
                unNumber: goods.unNumber,
                substanceName: goods.substance,
                class: goods.class,
                packingGroup: goods.packingGroup,
                tunnelCode: goods.tunnelCode,
                points: goods.points,
              }),
            ]
          : [],
      }),
    ],
  });
}

/**
 * `positionInfoId` must be built like the id of the position in `makeJob`, or the unit points to
 * no position. For the job 'C7', both are 'PC7'.
 */
const makeUnit = ({ label, packing, weight }: PlannedPackage, jobId: string, checkpoint: string): Unit =>
  begin(Unit, checkpoint, {
    refIdLabel: label,
    weight,
    packageInfoNo: packing,
    positionInfoId: `P${jobId}`,
  });

/** Makes a set with the tasks of the tours. The tasks have the ids from the plan. */
export function makeTourTasks(tours: readonly PlannedTour[], set = new GroupageSet()): GroupageSet {
  // Parents are placed before their children, because `place` sets the ids of a task and a child's
  // relation needs the `taskRefId` of its parent.
  for (const tour of tours) {
    const process = place(set, makeTour(tour), tour.id);
    for (const [index, stop] of tour.stops.entries()) {
      // Labels and positions count from 1: the first stop of the tour 'T1' gets the label 'T1-1'
      // and the position 1.
      const transaction = makeStop(stop, `${tour.no}-${index + 1}`, index + 1);
      // The returned task can be ignored here. `place` has also set the ids on `transaction`
      // itself, and the relations of the jobs need only its id and level.
      place(set, transaction, stop.id, process);
      for (const consignment of stop.consignments) {
        const job = place(set, makeJob(consignment, stop), consignment.id, transaction);
        for (const unit of consignment.packages)
          place(set, makeUnit(unit, consignment.id, stop.checkpoint), unit.id, job);
      }
    }
  }
  // Called once, after the last task of all tours.
  set.finalizeInsert();
  return set;
}
