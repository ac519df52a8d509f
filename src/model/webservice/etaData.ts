import { type DateTime, moment } from '../../core/date';

/** When a vehicle is expected at a stop, as the back-end estimates it. Times are ISO 8601 texts. */
interface HostArrival {
  TraRefId: string;
  CurrentPositionNo: number;
  /** Missing where nothing can be said yet, like the next ones. */
  ETA?: string;
  ETAMin?: string;
  ETAMax?: string;
  FirstETA?: string;
  FirstETAMin?: string;
  FirstETAMax?: string;
  ArrivalType: string;
}

/** The stops of a tour. */
export interface HostTourArrivals {
  ProRefId: string;
  TraETAData?: HostArrival[] | null;
}

export interface Arrival {
  traRefId: string;
  currentPositionNo: number;
  eta: DateTime;
  /** Unset when the back-end does not know them, like the next ones. */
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

/** In training every stop lies half an hour behind the one before it, whatever the samples say. */
function makeUpTimes(count: number): ArrivalTimes {
  const after = (minutes: number) => moment().add(minutes * count, 'minutes');
  const first = { firstEta: moment(), firstEtaMin: moment(), firstEtaMax: moment() };
  return { eta: after(30), etaMin: after(60), etaMax: after(120), ...first };
}

/** Stops without an estimate are left out. */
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
