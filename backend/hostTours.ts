/** Converts tours into the form in which the back-end sends them. */
import {
  depot,
  type Place,
  type PlannedCarriers,
  type PlannedConsignment,
  type PlannedPackage,
  type PlannedStop,
  type PlannedTour,
  withoutVersion,
} from './tours';

export type HostLevel = 'PROCESS' | 'TRANSACTION' | 'JOB' | 'UNIT';

/**
 * One form for all four levels. Tasks do not contain each other; what belongs together is only
 * expressed by relations between MappingIds.
 */
export interface HostTask {
  /** Identifies the task within the answer. */
  MappingId: string;
  /**
   * Contains the version, such as T4711-4@2, whereas RefId stays RT4711-4 when the task is
   * renewed.
   */
  TaskId: string;
  RefId: string;
  TaskGroupId: string;
  Checkpoint: string;
  /** A bit for each step that the back-end has done with the task. */
  State: number;
  ComObj?: { Branch: string; Tour: string };
  // biome-ignore lint/suspicious/noExplicitAny: every level has members of its own
  Status: { DateTime: string; Value?: string; AddInfoHost: any };
  [name: string]: unknown;
}

interface HostRelation {
  Parent: { Level: HostLevel; MappingId: string };
  Child: { Level: HostLevel; MappingId: string };
}

export interface HostTours {
  ProcessElementList: HostTask[];
  TransactionElementList: HostTask[];
  JobElementList: HostTask[];
  UnitElementList: HostTask[];
  MappingElementList: HostRelation[];
}

/**
 * The order of the keys matters: the dispatcher derives its levels from it, from top to bottom,
 * and calculates with their indexes to climb from a package to its consignment.
 */
export const hostLists = {
  PROCESS: 'ProcessElementList',
  TRANSACTION: 'TransactionElementList',
  JOB: 'JobElementList',
  UNIT: 'UnitElementList',
} as const satisfies Record<HostLevel, keyof HostTours>;

/**
 * The first bit of State. The dispatcher adds 8 for tasks that a device already has, which makes
 * 9.
 */
const OPEN = 1;

/** The checkpoint of tours. */
export const NEUTRAL = 'NEUTRAL';

/** Returns the ids of a task. All versions of a task have the same `RefId` and `TaskGroupId`. */
export const idsOf = (id: string) => ({
  TaskId: id,
  RefId: `R${withoutVersion(id)}`,
  TaskGroupId: `G${withoutVersion(id)}`,
});

/**
 * The numeric id consists of the digits of the place's id: K17 gives 17, and an id without digits
 * gives 0.
 */
export const hostGeoFence = ({ id, name, latitude, longitude }: Place) => ({
  Id: Number(id.replace(/\D/g, '')),
  RecType: 'STOP',
  Type: 'CIRCLE',
  Name: name,
  Radius: 150,
  FlagsUsage: 1,
  GeoCoordinateList: [{ Latitude: latitude, Longitude: longitude }],
  Leave: { TypeList: ['LEAVING'] },
});

export const hostAddress = (place: Place) => ({
  Id: place.id,
  Name1: place.name,
  Street: place.street,
  StreetNumber: place.streetNumber,
  Postcode: place.postcode,
  City: place.city,
  Country: 'DE',
  PhoneNo: place.phoneNo,
  Matchcode: place.id,
  Geoposition: { Latitude: place.latitude, Longitude: place.longitude },
  GeoFence: hostGeoFence(place),
});

/**
 * A stop or consignment without carriers gets an empty list.
 */
const hostCarriers = (carriers: PlannedCarriers[] = []) =>
  carriers.map((kind) => ({
    Id: kind.id,
    Exchange: kind.exchange,
    Deliver: kind.deliver,
    Return: kind.return,
  }));

/** Returns a function that converts times of this day into the back-end's format. */
function timesOf(day: Date) {
  return (time: string, minutesLater = 0) => {
    const [hours, minutes] = time.split(':').map(Number);
    // Works on a copy, because setHours changes its object and the same day is used for all times.
    const date = new Date(day);
    // Minutes outside 0 to 59 carry over: 07:10 with -15 becomes 06:55, and 23:50 with 15 becomes
    // 00:05 on the next day. The time is local, and toISOString then converts it to UTC.
    date.setHours(hours, minutes + minutesLater, 0, 0);
    return date.toISOString();
  };
}

type Times = ReturnType<typeof timesOf>;

/**
 * Two times give a period, a single one gives a fixed time.
 */
function hostAppointment([from, to]: NonNullable<PlannedConsignment['appointment']>, at: Times) {
  const Item = to
    ? { AppointmentPeriodElement: [{ DateTime1: at(from), DateTime2: at(to) }] }
    : { RecType: 'FIX', DateTime: at(from) };
  return { Checkpoint: '', Category: 'CUSTOMER', Item };
}

/**
 * Combines all packages of a consignment into one position. Its id is P with the consignment's id,
 * and hostUnit must build the same id to refer to it. The packaging type is that of the first
 * package, or undefined if there are none.
 */
function hostPosition({ id, packages, dangerousGoods }: PlannedConsignment) {
  const weight = packages.reduce((sum, unit) => sum + unit.weight, 0);
  const goods = dangerousGoods && {
    UNNo: dangerousGoods.unNumber,
    SequenceNo: 1,
    SubstanceName: dangerousGoods.substance,
    Class: dangerousGoods.class,
    TunnelCode: dangerousGoods.tunnelCode,
    Points: dangerousGoods.points,
    Unit: { TotalNumber: packages.length },
    Weight: { Total: `${weight}` },
    Packaging: { Group: dangerousGoods.packingGroup },
  };
  return {
    Id: `P${id}`,
    Weight: weight,
    NumberOfPackaging: packages.length,
    PackagingType: packages[0]?.packing,
    DangerousGoodsList: goods ? [goods] : [],
  };
}

function hostConsignment(consignment: PlannedConsignment, customer: Place, isPickup: boolean, at: Times) {
  const { label, appointment, payments = [], carriers, note, packages } = consignment;
  const position = hostPosition(consignment);
  // Goods travel from the customer to the depot for a pickup, and the other way round for a
  // delivery.
  const [from, to] = isPickup ? [customer, depot] : [depot, customer];
  return {
    RefIdLabel: label,
    UnitCounter: packages.length,
    Weight: position.Weight,
    Dispatcher: hostAddress(from),
    Addressee: hostAddress(to),
    PlanningDate: at('00:00'),
    PackingList: hostCarriers(carriers),
    PositionInfoList: [position],
    ...(appointment && { AppointmentList: [hostAppointment(appointment, at)] }),
    ...(note && { AdditionalTextList: [{ Text: note, No: 1, RecType: 'NOTE' }] }),
    PaymentInformationList: payments.map(({ recType, value, currency }) => ({
      RecType: recType,
      Value: value,
      Currency: currency,
      AllowedMethods: ['CASH', 'CARD'],
    })),
  };
}

function hostTour({ no, vehicleNo, start, end, stops }: PlannedTour, at: Times) {
  // Consignments without dangerous goods add nothing here. The points of the others are summed up
  // for the tour, while a tunnel code that occurs several times is listed once.
  const goods = stops.flatMap((stop) => stop.consignments.flatMap((job) => job.dangerousGoods ?? []));
  const Location = hostAddress(depot);
  return {
    RefIdLabel: no,
    PositionNr: 1,
    PlanningDate: at('00:00'),
    VehicleElementList: [{ No: vehicleNo }],
    EstimatedStartOfTour: { DateTime: at(start), Location, Type: 'PLANNED' },
    EstimatedEndOfTour: { DateTime: at(end), Location },
    DangerousGoodsSummary: {
      TotalPoints: goods.reduce((sum, { points }) => sum + points, 0),
      TunnelCodes: [...new Set(goods.map(({ tunnelCode }) => tunnelCode))],
    },
  };
}

/**
 * The arrival window is 15 minutes to either side: 07:30 gives 07:15 to 07:45.
 */
const hostStop = ({ place, arrival, carriers }: PlannedStop, label: string, position: number, at: Times) => ({
  RefIdLabel: label,
  PositionNr: position,
  PlanningDate: at('00:00'),
  StopAddress: hostAddress(place),
  PackingList: hostCarriers(carriers),
  EtaData: {
    EstimatedArrival: {
      ArrivalTime: at(arrival),
      ArrivalTimeMin: at(arrival, -15),
      ArrivalTimeMax: at(arrival, 15),
      RecType: 'CALCULATED',
      Distance: 12_000,
    },
  },
});

const hostUnit = ({ label, packing, weight }: PlannedPackage, consignmentId: string) => ({
  RefIdLabel: label,
  Type: 'PACKAGE',
  Weight: weight,
  PackageInformation: { No: packing, Name: packing },
  PositionInfoId: `P${consignmentId}`,
});

/**
 * An intermediate form of a task that still points to its parent. hostTours turns that reference
 * into a relation.
 */
interface Entry {
  level: HostLevel;
  id: string;
  checkpoint: string;
  parent?: Entry;
  addInfo: object;
  /** Further members of the task, which do not belong to its status. */
  members?: object;
}

/** Returns the tour and everything below it, from the top down. */
function* entriesOf(tour: PlannedTour, at: Times): Generator<Entry> {
  const process: Entry = {
    level: 'PROCESS',
    id: tour.id,
    checkpoint: NEUTRAL,
    addInfo: hostTour(tour, at),
    members: { ComObj: { Branch: tour.branch, Tour: tour.no } },
  };
  yield process;
  // Position and label come from the place in the list, not from the id. If the fourth of five
  // stops is removed, T4711-5 moves to position 4 and gets the label 4711-4.
  for (const [index, stop] of tour.stops.entries()) {
    const { id, checkpoint, place } = stop;
    const position = index + 1;
    const addInfo = hostStop(stop, `${tour.no}-${position}`, position, at);
    const members = { PositionNoCurrent: position };
    // Tasks below a stop take over its checkpoint, so a filter for pickups finds the stop together
    // with its consignments and packages.
    const transaction: Entry = { level: 'TRANSACTION', id, checkpoint, parent: process, addInfo, members };
    yield transaction;
    for (const consignment of stop.consignments) {
      // From here on, id is that of the consignment and no longer that of the stop.
      const { id } = consignment;
      const addInfo = hostConsignment(consignment, place, checkpoint === 'GROUPAGE_SERVICE_PICKUP', at);
      const job: Entry = { level: 'JOB', id, checkpoint, parent: transaction, addInfo };
      yield job;
      for (const unit of consignment.packages)
        yield { level: 'UNIT', id: unit.id, checkpoint, parent: job, addInfo: hostUnit(unit, id) };
    }
  }
}

/** @param day the day on which the tours are driven */
export function hostTours(tours: readonly PlannedTour[], day: Date): HostTours {
  const at = timesOf(day);
  const CreatedBy = { System: 'DISPATCH', DateTime: at('00:00') };
  const answer: HostTours = {
    ProcessElementList: [],
    TransactionElementList: [],
    JobElementList: [],
    UnitElementList: [],
    MappingElementList: [],
  };
  // MappingId is derived from the task's id alone, so every relation to a task matches it, even if
  // the task occurs several times.
  const end = ({ level, id }: Entry) => ({ Level: level, MappingId: `M${id}` });
  // Applies across all tours. If the tours of several plans are passed, a task that occurs in more
  // than one is listed as in the first.
  const written = new Set<string>();
  for (const entry of tours.flatMap((tour) => [...entriesOf(tour, at)])) {
    const { level, id, checkpoint, parent, addInfo, members } = entry;
    // Must come before the check for repeated tasks, or a consignment would lose the relation to
    // its second stop. Parents come before their children here, and the dispatcher relies on this
    // when it walks the list backwards to collect parents of parents.
    if (parent) answer.MappingElementList.push({ Parent: end(parent), Child: end(entry) });
    // A consignment can be at two stops.
    if (written.has(id)) continue;
    written.add(id);
    // Members become part of the task itself, such as ComObj of a tour, while addInfo goes into
    // the status. The objects are new on each call, so planFor can add a reported status to them
    // without changing the plan.
    answer[hostLists[level]].push({
      MappingId: end(entry).MappingId,
      ...idsOf(id),
      Checkpoint: checkpoint,
      State: OPEN,
      ...members,
      CreatedBy,
      Status: { DateTime: at('00:00'), AddInfoHost: { FlagList: [], ...addInfo } },
    });
  }
  return answer;
}
