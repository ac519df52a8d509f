import { type DateTime, moment } from '../../core/date';

/** The back-end's estimate of when a vehicle arrives at a stop. Times are ISO 8601 texts. */
interface HostArrival {
  TraRefId: string;
  CurrentPositionNo: number;
  /** Missing if there is no estimate yet, like the times below. */
  ETA?: string;
  ETAMin?: string;
  ETAMax?: string;
  FirstETA?: string;
  FirstETAMin?: string;
  FirstETAMax?: string;
  ArrivalType: string;
}

/** The estimated arrivals at the stops of a tour. */
export interface HostTourArrivals {
  ProRefId: string;
  TraETAData?: HostArrival[] | null;
}

export interface Arrival {
  traRefId: string;
  currentPositionNo: number;
  eta: DateTime;
  /** Missing if the back-end does not know it, like the times below. */
  etaMin?: DateTime;
  etaMax?: DateTime;
  firstEta?: DateTime;
  firstEtaMin?: DateTime;
  firstEtaMax?: DateTime;
  arrivalType: string;
}

export interface TourArrivals {
  proRefId: string;
  traEtaData: Arrival[];
}

type ArrivalTimes = Omit<Arrival, 'traRefId' | 'currentPositionNo' | 'arrivalType'>;

const readTimes = (arrival: HostArrival): ArrivalTimes => ({
  eta: moment(arrival.ETA),
  ...(arrival.ETAMin && { etaMin: moment(arrival.ETAMin) }),
  ...(arrival.ETAMax && { etaMax: moment(arrival.ETAMax) }),
  ...(arrival.FirstETA && { firstEta: moment(arrival.FirstETA) }),
  ...(arrival.FirstETAMin && { firstEtaMin: moment(arrival.FirstETAMin) }),
  ...(arrival.FirstETAMax && { firstEtaMax: moment(arrival.FirstETAMax) }),
});

/** Makes up arrival times for training mode, half an hour apart. They replace the times of the samples. */
function makeUpTimes(count: number): ArrivalTimes {
  const after = (minutes: number) => moment().add(minutes * count, 'minutes');
  const first = { firstEta: moment(), firstEtaMin: moment(), firstEtaMax: moment() };
  return { eta: after(30), etaMin: after(60), etaMax: after(120), ...first };
}

/** Reads the estimated arrivals. Leaves out stops without an estimate. */
export function mapEtaData(tours: readonly HostTourArrivals[], isTraining: boolean): TourArrivals[] {
  let count = 0;
  return tours.map(({ ProRefId, TraETAData }) => ({
    proRefId: ProRefId,
    traEtaData: (TraETAData ?? [])
      .filter(({ ETA }) => ETA)
      .map((arrival) => ({
        traRefId: arrival.TraRefId,
        currentPositionNo: arrival.CurrentPositionNo,
        ...(isTraining ? makeUpTimes(++count) : readTimes(arrival)),
        arrivalType: arrival.ArrivalType,
      })),
  }));
}
