/** In milliseconds. */
export const SECOND = 1000;
export const HOUR = 3600 * SECOND;

export interface Registered {
  driver: string;
  lorry: string;
}

/** A change of the registration by the office. */
export interface Change extends Partial<Registered> {
  /** Whether the device has to ask for this change. In training mode, it gets no answer. */
  isAskedFor?: boolean;
}

export type Step = 'mainpage' | 'viewVehicleData' | 'viewVehicleCheckList' | 'viewSignature';

interface Check {
  step: Step;
  /** Codes of the defects that the driver has found. */
  found: Set<string>;
  /** Whether the driver has opened the check, or touched it since it has opened by itself. */
  isSeen: boolean;
}

/** The registration and the defects, either real or in training mode. */
interface Records extends Registered {
  /** The defects of unfinished checks, by driver and lorry. They only count on the day on which they were found. */
  found: Map<string, { day: number; codes: Set<string> }>;
  lastDay?: number;
}

const keyOf = ({ driver, lorry }: Registered) => `${driver} ${lorry}`;

/**
 * A simple model of a device on which drivers check lorries. It knows for which driver and lorry a check is, and which
 * checks must arrive. Times are those of the device's clock.
 */
export class ExpectedChecks {
  private real: Records = { driver: '', lorry: '', found: new Map() };
  private practised?: Records;
  isPracticeWanted = false;
  /** The changes by the office that wait because the driver is at work. */
  readonly waiting: Change[] = [];
  /** The changes from the time of training mode, which are repeated after it. */
  readonly toRepeat: Change[] = [];
  private check?: Check;
  private day = 0;
  private returned = Number.NEGATIVE_INFINITY;
  /** The checks that must arrive: driver, lorry, and codes of defects. */
  readonly arrived: string[][] = [];

  constructor(private lastTouch: number) {}

  get registered(): Registered {
    return this.records;
  }

  get isPractising(): boolean {
    return !!this.practised;
  }

  get step(): Step {
    return this.check?.step ?? 'mainpage';
  }

  get found(): ReadonlySet<string> {
    return this.check?.found ?? new Set();
  }

  /** Returns how long ago the driver came back from a long break. */
  sinceReturn = (now: number): number => now - this.returned;

  touch(now: number): void {
    if (now - this.lastTouch >= HOUR) this.returned = now;
    this.lastTouch = now;
    if (this.check) this.check.isSeen = true;
  }

  /**
   * Called when the driver enters, chooses or marks something, or goes to the next page. From then on, they are at work
   * again.
   */
  work(now: number): void {
    this.touch(now);
    this.returned = Number.NEGATIVE_INFINITY;
  }

  open(isByDriver = false): void {
    this.check = { step: 'viewVehicleData', found: new Set(), isSeen: isByDriver };
  }

  /** Returns whether the device still has to ask for a change. The answer would also contain all later changes. */
  isToAsk = (): boolean => [...this.waiting, ...this.toRepeat].some(({ isAskedFor }) => isAskedFor);

  register(change: Change, now: number): void {
    this.waiting.push(change);
    this.settle(now);
  }

  practise(isWanted: boolean, now: number): void {
    this.isPracticeWanted = isWanted;
    this.settle(now);
  }

  /** Lets time pass. At eight, a check opens by itself if there was none on that day. */
  pass(from: number, to: number): void {
    if (new Date(from).getDate() !== new Date(to).getDate()) this.day++;
    const reminder = new Date(to).setHours(8, 0, 0, 0);
    const isDue = from < reminder && to >= reminder && this.records.lastDay !== this.day;
    if (isDue && !this.check) this.open();
    this.settle(to);
  }

  /** Begins the check of the entered lorry. Defects that the driver has found on it today come back. */
  enter(lorry: string): void {
    const { records } = this;
    records.lorry = lorry;
    const earlier = records.found.get(keyOf(records));
    const found = new Set(earlier?.day === this.day ? earlier.codes : []);
    this.check = { step: 'viewVehicleCheckList', found, isSeen: true };
  }

  find(code: string): void {
    this.check!.found.add(code);
    this.records.found.set(keyOf(this.records), { day: this.day, codes: this.check!.found });
  }

  goOn(): void {
    this.check!.step = 'viewSignature';
  }

  sign(now: number): void {
    const { records, found } = this;
    const { driver, lorry } = records;
    if (!this.isPractising) this.arrived.push([driver, lorry, ...(found.size ? [...found].sort() : ['OK'])]);
    records.found.delete(keyOf(records));
    records.lastDay = this.day;
    this.check = undefined;
    this.settle(now);
  }

  restart(now: number): void {
    this.check = undefined;
    this.lastTouch = now;
    this.returned = Number.NEGATIVE_INFINITY;
    this.settle(now);
  }

  private get records(): Records {
    return this.practised ?? this.real;
  }

  /**
   * Returns whether the driver is working on a check. After the last touch, that is true for an hour. After a longer
   * break, it is only true again after half a minute, or when the driver enters something.
   */
  isAtWork(now: number): boolean {
    const isBack = now - this.lastTouch < HOUR && this.sinceReturn(now) > 30 * SECOND;
    return !!this.check?.isSeen && isBack;
  }

  /** Applies the waiting changes, and begins or ends training mode, unless the driver is at work. */
  private settle(now: number): void {
    if (this.isAtWork(now)) return;
    if (!this.practised) this.repeat();
    for (const change of this.waiting.splice(0)) {
      if (this.practised) this.toRepeat.push(change);
      this.apply(change);
    }
    if (this.isPracticeWanted === this.isPractising) return;
    // Training mode does not begin while a real check is unfinished.
    if (this.isPracticeWanted && (this.check?.isSeen || this.hasWork())) return;
    this.practised = this.isPracticeWanted ? { ...this.real, found: new Map() } : undefined;
    if (this.check) this.open();
    if (!this.practised) this.repeat();
  }

  private repeat(): void {
    for (const change of this.toRepeat.splice(0)) this.apply(change);
  }

  private apply({ isAskedFor, ...items }: Change): void {
    if (isAskedFor && this.practised) return;
    const before = keyOf(this.records);
    Object.assign(this.records, items);
    if (this.check && keyOf(this.records) !== before) this.open();
  }

  /** Returns whether a real check of today is unfinished. */
  private hasWork(): boolean {
    return [...this.real.found.values()].some(({ day }) => day === this.day);
  }
}
