/** In milliseconds. */
export const SECOND = 1000;
export const HOUR = 3600 * SECOND;

export interface Registered {
  driver: string;
  lorry: string;
}

/** What the office has changed. */
export interface Change extends Partial<Registered> {
  /** The device is to ask for it. Who practises gets no answer. */
  isAskedFor?: boolean;
}

export type Step = 'mainpage' | 'viewVehicleData' | 'viewVehicleCheckList' | 'viewSignature';

interface Check {
  step: Step;
  /** Codes of the defects that the driver has found. */
  found: Set<string>;
  /** It has not opened by itself, or the driver has touched it since. */
  isSeen: boolean;
}

/** What is registered and found, in earnest or for practice. */
interface Records extends Registered {
  /** By driver and lorry, until the check is signed. It counts on the day on which it was found. */
  found: Map<string, { day: number; codes: Set<string> }>;
  lastDay?: number;
}

const keyOf = ({ driver, lorry }: Registered) => `${driver} ${lorry}`;

/**
 * A device on which drivers check lorries, as plain as can be: for whom and for what a check is, and what has to arrive.
 * Times are those of its clock.
 */
export class ExpectedChecks {
  private real: Records = { driver: '', lorry: '', found: new Map() };
  private practised?: Records;
  isPracticeWanted = false;
  /** What the office has registered while the driver was at work, and while he practised. */
  readonly waiting: Change[] = [];
  readonly toRepeat: Change[] = [];
  private check?: Check;
  private day = 0;
  private returned = Number.NEGATIVE_INFINITY;
  /** Driver, lorry and codes. */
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

  /** For how long the driver has been back from a long break. */
  sinceReturn = (now: number): number => now - this.returned;

  touch(now: number): void {
    if (now - this.lastTouch >= HOUR) this.returned = now;
    this.lastTouch = now;
    if (this.check) this.check.isSeen = true;
  }

  /** He enters, chooses or marks something, or goes on: from then on he is at work again. */
  work(now: number): void {
    this.touch(now);
    this.returned = Number.NEGATIVE_INFINITY;
  }

  open(isByDriver = false): void {
    this.check = { step: 'viewVehicleData', found: new Set(), isSeen: isByDriver };
  }

  /** Whatever the office registers now, it answers to a question that is still to come. */
  isToAsk = (): boolean => [...this.waiting, ...this.toRepeat].some(({ isAskedFor }) => isAskedFor);

  register(change: Change, now: number): void {
    this.waiting.push(change);
    this.settle(now);
  }

  practise(isWanted: boolean, now: number): void {
    this.isPracticeWanted = isWanted;
    this.settle(now);
  }

  /** At eight a check opens by itself on a day that has none. */
  pass(from: number, to: number): void {
    if (new Date(from).getDate() !== new Date(to).getDate()) this.day++;
    const reminder = new Date(to).setHours(8, 0, 0, 0);
    const isDue = from < reminder && to >= reminder && this.records.lastDay !== this.day;
    if (isDue && !this.check) this.open();
    this.settle(to);
  }

  /** The driver goes on from the page of the vehicle. What he had found on this one comes back. */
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

  /** On a check that he has seen, until an hour after his last touch; not for half a minute after a longer break. */
  isAtWork(now: number): boolean {
    const isBack = now - this.lastTouch < HOUR && this.sinceReturn(now) > 30 * SECOND;
    return !!this.check?.isSeen && isBack;
  }

  /** All that disturbs nobody takes effect. */
  private settle(now: number): void {
    if (this.isAtWork(now)) return;
    if (!this.practised) this.repeat();
    for (const change of this.waiting.splice(0)) {
      if (this.practised) this.toRepeat.push(change);
      this.apply(change);
    }
    if (this.isPracticeWanted === this.isPractising) return;
    // What was begun in earnest ends so.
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

  /** A check that was broken off today is to go on in earnest. */
  private hasWork(): boolean {
    return [...this.real.found.values()].some(({ day }) => day === this.day);
  }
}
