import type { CallParams } from '../contracts/baseVm';
import { AppStack } from '../core/appStack';
import { Container, Inject, Service } from '../core/dependencyInjection';
import type { Module } from '../core/module';
import { Router } from '../core/router';
import { Signal } from '../core/signal';
import { elapsedTime } from '../core/time';

/** The name of the workflow in its route. */
const WORKFLOW = 'vehicleCheck';
/** Milliseconds without a touch after which the driver no longer counts as working on the check. */
export const DRIVER_INACTIVITY_TIMEOUT = 60 * 60_000;
/**
 * After a longer break, the driver counts as working on the check again when they enter something, but at the latest
 * this many milliseconds after their first touch. The device was asleep during the break, and only now receives the
 * changes of the office. They can still be applied in this time.
 */
const WAKE_UP_DELAY = 30_000;
const TOUCHES = ['touchstart', 'mousedown', 'keydown', 'input', 'click'];

/**
 * Whether the driver enters something, by typing or by a click on a link. All buttons are links. Returns false for a
 * click on a text field, because nothing is typed yet.
 */
const isEntry = ({ type, target }: Event): boolean =>
  type === 'input' || (type === 'click' && !!(target as Element).closest('a'));

const next = (signal: Signal): Promise<void> =>
  new Promise((resolve) => {
    const end = () => {
      signal.remove(end);
      resolve();
    };
    signal.add(end);
  });

/**
 * Knows whether the driver is checking a vehicle. Disturbances wait meanwhile, and nobody may register another vehicle,
 * because the driver signs for the one that they have looked at. A check is open until it is signed and stored, or
 * cancelled.
 */
@Service()
export class OpenCheck {
  @Inject(() => AppStack) private readonly appStack!: AppStack;
  @Inject(() => Router) private readonly router!: Router;

  /** Dispatched when no check is open any more. */
  readonly endedEvent = new Signal();
  /** The open check, as long as nobody touches it after it has opened by itself or after a longer break. */
  private untouchedCheck?: Module;
  /** Times of the last touch, and of the first touch after a longer break, by `elapsedTime`. */
  private touchTime = elapsedTime();
  private returnTime = Number.NEGATIVE_INFINITY;
  /** Whether the device was put away and not used since. */
  private isPutAway = false;
  /** Dispatched when the driver may have left the check: a page was closed, or the device was put away or taken up. */
  private readonly leavingEvent = new Signal();

  constructor() {
    Container.fillInjectionsOf(this);
    this.appStack.onModuleRemoved((module) => {
      if (module.workflow.name === WORKFLOW && !module.isDone) this.notifyIfEnded();
      this.leavingEvent.dispatch();
    });
    const noteTouch = (event: Event) => this.noteTouch(event);
    for (const type of TOUCHES)
      globalThis.document?.addEventListener(type, noteTouch, { capture: true, passive: true });
  }

  isOpen(): boolean {
    return !!this.find();
  }

  /**
   * Whether a check is open that the driver has opened or touched. Returns false while the check is still loading its
   * data.
   */
  isBegun(): boolean {
    const check = this.find();
    return !!check?.getCurrentStep(true) && check !== this.untouchedCheck;
  }

  /**
   * Whether the driver is working on a check: from its opening until an hour after their last touch. If the check has
   * opened by itself, the work begins with the first touch on it. After a longer break, the work begins again when the
   * driver enters something, or half a minute after the first touch.
   */
  isDriverAtWork(): boolean {
    const check = this.find();
    if (!check || !this.isBegun()) return false;
    // If a module step of another module has opened the check, that module waits for the outcome, so the driver counts
    // as working on the check. Steps of other kinds can also open a check, when their time-out is over, but do not wait
    // for it.
    const callers = [...this.appStack.getStackEntry(check)!.entry.callingModules];
    if (callers.some((module) => module.getCurrentStep(true)?.stepType === 'moduleStep')) return true;
    // The check waits for the driver only on a page (view step) or at a question (module step). In other steps, it is
    // storing or sending entries.
    if (!['viewStep', 'moduleStep'].includes(check.getCurrentStep(true)!.stepType)) return true;
    const now = elapsedTime();
    return now - this.touchTime < DRIVER_INACTIVITY_TIMEOUT && now - this.returnTime >= WAKE_UP_DELAY;
  }

  /** Opens a check that the driver has not asked for. It does not count as begun until somebody touches it. */
  openAutomatically(callParams: CallParams): void {
    this.router.routeTo(WORKFLOW, callParams);
    this.untouchedCheck = this.find();
  }

  /**
   * Begins the open check again, because the driver, the vehicle or the training mode has changed. The defects that were
   * found stay stored, as if the app had been killed. `isBegun` returns false until somebody touches the new check.
   */
  restart(): void {
    const check = this.find();
    // A check that is still loading its data has not begun.
    if (!check?.getCurrentStep()) return;
    const top = this.appStack.getTopItem()!;
    const isQuestion = this.appStack.getStackEntry(top)!.entry.callingModules.has(check);
    this.router.restart(check);
    this.untouchedCheck = this.find();
    // A module above the check stays on top, unless it is a question that the old check has asked.
    if (top !== check && !isQuestion) top.pushToTop();
  }

  /** Resolves when no check is open. */
  async waitUntilEnded(): Promise<void> {
    while (this.isOpen()) await next(this.endedEvent);
  }

  /** Resolves when the open check ends. If none is open, it waits for the end of the next one. */
  waitForNextEnd(): Promise<void> {
    return next(this.endedEvent);
  }

  /** Resolves when nobody is working on a check, and the driver has closed its last page or put the device away. */
  async waitUntilLeft(): Promise<void> {
    const isShown = () => this.appStack.getModulesForWorkflow(WORKFLOW).some(({ isDone }) => isDone);
    while (this.isDriverAtWork() || (isShown() && !this.isPutAway)) await next(this.leavingEvent);
  }

  /**
   * Notes that somebody has taken up the device, or that it was put away: the screen went off, or nobody has touched it
   * for long.
   */
  notePresence(isPresent: boolean): void {
    this.isPutAway = !isPresent;
    this.leavingEvent.dispatch();
  }

  /** Ends the check of a module when it is signed and stored, even if its last page is still open. */
  end(module: Module): void {
    module.isDone = true;
    this.notifyIfEnded();
  }

  private find(): Module | undefined {
    return this.appStack.getModulesForWorkflow(WORKFLOW).find(({ isDone }) => !isDone);
  }

  private noteTouch(event: Event): void {
    this.isPutAway = false;
    const now = elapsedTime();
    const check = this.find();
    if (now - this.touchTime >= DRIVER_INACTIVITY_TIMEOUT) {
      this.returnTime = now;
      this.untouchedCheck = check;
    }
    this.touchTime = now;
    // If another page covers the check, the driver has touched that page, and may not know that the check is open.
    if (!check?.isTopModule()) return;
    this.untouchedCheck = undefined;
    if (isEntry(event)) this.returnTime = Number.NEGATIVE_INFINITY;
  }

  private notifyIfEnded(): void {
    if (!this.isOpen()) this.endedEvent.dispatch();
  }
}
