/** The figures of the runtime statistics. The `take` methods return fields of the record and begin a new period. */
export type Fields = Record<string, number | string | boolean>;

export const UNKNOWN = -1;

export const toSeconds = (millis: number): number => Math.trunc((millis + 500) / 1000);
const toOneDecimal = (value: number): number => Math.trunc(value * 10) / 10;

/** Counts the changes of a state. */
export class ChangeCounter {
  private state = UNKNOWN;
  private changes = 0;

  constructor(private readonly field: string) {}

  report(state: number): void {
    if (this.state !== UNKNOWN && state !== this.state) this.changes++;
    this.state = state;
  }

  take(): Fields {
    const { field, state, changes } = this;
    this.changes = 0;
    return { [field]: state, [`${field}Changes`]: changes };
  }
}

/** Measures how long something was up and down. */
export class TimedState {
  private state = UNKNOWN;
  private changes = 0;
  private since = 0;
  private upMillis = 0;
  private downMillis = 0;

  /** @param countsAsUp whether a state counts as up; undefined if that is unknown */
  constructor(
    private readonly field: string,
    private readonly upField: string,
    private readonly downField: string,
    private readonly countsAsUp: (state: number) => boolean | undefined,
  ) {}

  isUp(): boolean {
    return !!this.countsAsUp(this.state);
  }

  report(state: number): void {
    const isUp = this.countsAsUp(state);
    if (isUp === undefined) return;
    if (this.state === UNKNOWN) {
      this.since = Date.now();
    } else if (isUp !== this.isUp()) {
      this.bookTime();
      this.changes++;
    }
    this.state = state;
  }

  take(): Fields {
    const { field, upField, downField, state } = this;
    if (state === UNKNOWN) return { [field]: state, [`${field}Changes`]: 0, [upField]: 0, [downField]: 0 };
    this.bookTime();
    const fields = {
      [field]: state,
      [`${field}Changes`]: this.changes,
      [upField]: toSeconds(this.upMillis),
      [downField]: toSeconds(this.downMillis),
    };
    this.changes = this.upMillis = this.downMillis = 0;
    return fields;
  }

  /** Adds the time since the last change to the state that ends now. */
  private bookTime(): void {
    const now = Date.now();
    if (this.isUp()) this.upMillis += now - this.since;
    else this.downMillis += now - this.since;
    this.since = now;
  }
}

class Mean {
  count = 0;
  private sum = 0;

  add(value: number): void {
    this.sum += value;
    this.count++;
  }

  get(): number {
    return this.sum / this.count;
  }
}

/** The mean, lowest, highest and last value of something that is measured from time to time. */
export class Samples {
  private mean = new Mean();
  private min = 0;
  private max = 0;
  private last = UNKNOWN;

  /** @param counts whether a value is a measurement; all other values are only remembered as the last value */
  constructor(
    private readonly field: string,
    private readonly counts: (value: number) => boolean = () => true,
    private readonly cut: (mean: number) => number = toOneDecimal,
  ) {}

  add(value: number): void {
    this.last = value;
    if (!this.counts(value)) return;
    this.min = this.mean.count ? Math.min(this.min, value) : value;
    this.max = this.mean.count ? Math.max(this.max, value) : value;
    this.mean.add(value);
  }

  /** @param lasts whether the last value is still valid; the next period then begins with this value */
  take(lasts: boolean): Fields {
    const { field, mean, min, max, last } = this;
    const fields = (...[average, lowest, highest, latest]: number[]) => ({
      [`${field}Mean`]: average,
      [`${field}Min`]: lowest,
      [`${field}Max`]: highest,
      [field]: latest,
    });
    if (!mean.count) return fields(UNKNOWN, UNKNOWN, UNKNOWN, UNKNOWN);
    this.mean = new Mean();
    this.last = UNKNOWN;
    if (lasts && this.counts(last)) this.add(last);
    return fields(this.cut(mean.get()), min, max, last);
  }
}

const noCounters = () => ({ geoPosCounter: 0, geoGpsFixCounter: 0, geoGoodPosCounter: 0 });
const noQualities = () => ({
  geoAccuracyMean: new Mean(),
  geoHdopMean: new Mean(),
  geoNrOfSatsMean: new Mean(),
});

/** How many positions have arrived, how good they were, and the longest time without a position. */
export class Positions {
  private counters = noCounters();
  private qualities = noQualities();
  /** When the present gap began: at the last position with a GPS fix, or at the last record of the statistics. */
  private lastTime = 0;
  private largestGap = UNKNOWN;

  /**
   * @param time 0 if the position is not live
   * @param accuracy negative if unknown, like `hdop` and `satellites`
   */
  add(
    time: number,
    hasFix: boolean,
    isGood: boolean,
    accuracy: number,
    hdop: number,
    satellites: number,
  ): void {
    this.counters.geoPosCounter++;
    if (hasFix) this.counters.geoGpsFixCounter++;
    if (isGood) this.counters.geoGoodPosCounter++;
    const { geoAccuracyMean, geoHdopMean, geoNrOfSatsMean } = this.qualities;
    if (accuracy >= 0) geoAccuracyMean.add(accuracy);
    if (hdop >= 0) geoHdopMean.add(hdop);
    if (satellites >= 0) geoNrOfSatsMean.add(satellites);

    if (!time) return;
    if (this.lastTime) this.largestGap = Math.max(this.largestGap, time - this.lastTime);
    if (hasFix || !this.lastTime) this.lastTime = time;
  }

  takeCounters(): Fields {
    const now = Date.now();
    let gap = this.largestGap;
    if (gap === UNKNOWN && this.lastTime) gap = now - this.lastTime;
    const fields = { ...this.counters, geoPosLargestGap: gap === UNKNOWN ? UNKNOWN : toSeconds(gap) };
    this.counters = noCounters();
    this.largestGap = UNKNOWN;
    this.lastTime = now;
    return fields;
  }

  /**
   * Returns the averages since the last call: of the accuracy, the HDOP and the number of satellites. Leaves out a
   * value that was never known.
   */
  takeQualities(): Fields {
    const fields: Fields = {};
    for (const [field, mean] of Object.entries(this.qualities)) {
      if (mean.count) fields[field] = toOneDecimal(mean.get());
    }
    this.qualities = noQualities();
    return fields;
  }
}
