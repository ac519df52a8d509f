import type { CallParams } from '../contracts/baseVm';
import { AppStack } from '../core/appStack';
import { Container, Inject, Service } from '../core/dependencyInjection';
import type { Module } from '../core/module';
import { Router } from '../core/router';
import { Signal } from '../core/signal';
import { elapsedTime } from '../core/time';

/** As its route describes it. */
const WORKFLOW = 'vehicleCheck';
/** Whoever is called away for less finds his check as he left it. */
export const LONGEST_BREAK = 60 * 60_000;
/** The device has slept during a longer one, and hears only now what the office has changed meanwhile. */
const LONGEST_WAKING = 30_000;
const TOUCHES = ['touchstart', 'mousedown', 'keydown', 'input', 'click'];

/** All that marks, chooses, or leads to another page is a link. Who touches a field has not typed yet. */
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
 * Whether the driver is checking a vehicle. He signs for the one that he has looked at: nobody puts another one in its
 * place meanwhile, and what would disturb him waits. A check is open until the page that says what became of it shows,
 * or until he gives it up.
 */
@Service()
export class OpenCheck {
  @Inject(() => AppStack) private readonly appStack!: AppStack;
  @Inject(() => Router) private readonly router!: Router;

  /** No check is open any more. */
  readonly endedEvent = new Signal();
  /** Nobody has touched this check since it opened by itself, or since a longer break. */
  private left?: Module;
  /** Of the last touch, and of the first one after a break; by `elapsedTime`. */
  private touchTime = elapsedTime();
  private returnTime = Number.NEGATIVE_INFINITY;
  /** Nobody has taken up the device since it was put away. */
  private isPutAway = false;
  /** The driver may have left his check: a page is gone, or the screen went off or on. */
  private readonly leavingEvent = new Signal();

  constructor() {
    Container.fillInjectionsOf(this);
    this.appStack.onModuleRemoved((module) => {
      if (module.workflow.name === WORKFLOW && !module.isDone) this.tellOfEnd();
      this.leavingEvent.dispatch();
    });
    const noteTouch = (event: Event) => this.noteTouch(event);
    for (const type of TOUCHES)
      globalThis.document?.addEventListener(type, noteTouch, { capture: true, passive: true });
  }

  isOpen(): boolean {
    return !!this.find();
  }

  /** The driver has opened the check that is open, or touched it. Without a step it still waits for its data. */
  isBegun(): boolean {
    const check = this.find();
    return !!check?.getCurrentStep(true) && check !== this.left;
  }

  /**
   * From the opening of the check until an hour after his last touch. A check that has opened by itself is his work from his
   * first touch on it. After a longer break he is back with the first thing that he enters, or after half a minute.
   */
  isDriverAtWork(): boolean {
    const check = this.find();
    if (!check || !this.isBegun()) return false;
    // Whoever waits for it goes on with what becomes of it. A step that took too long only opens it.
    const callers = [...this.appStack.getStackEntry(check)!.entry.callingModules];
    if (callers.some((module) => module.getCurrentStep(true)?.stepType === 'moduleStep')) return true;
    // What he has entered is being stored or sent. A question to him is a module of its own.
    if (!['viewStep', 'moduleStep'].includes(check.getCurrentStep(true)!.stepType)) return true;
    const now = elapsedTime();
    return now - this.touchTime < LONGEST_BREAK && now - this.returnTime >= LONGEST_WAKING;
  }

  /** The driver may be elsewhere. */
  openByItself(callParams: CallParams): void {
    this.router.routeTo(WORKFLOW, callParams);
    this.left = this.find();
  }

  /**
   * It is for another driver or vehicle by now, or for another mode. What was found stays on the device, as when the app
   * ends.
   */
  beginAnew(): void {
    const check = this.find();
    // One that still waits for its data has not begun.
    if (!check?.getCurrentStep()) return;
    const top = this.appStack.getTopItem()!;
    const isQuestion = this.appStack.getStackEntry(top)!.entry.callingModules.has(check);
    this.router.restart(check);
    this.left = this.find();
    // What lies above the check stays there, but for a question of its own.
    if (top !== check && !isQuestion) top.pushToTop();
  }

  /** Completes when no check is open: at once, when there is none. */
  async untilEnded(): Promise<void> {
    while (this.isOpen()) await next(this.endedEvent);
  }

  /** Completes when a check ends that is open, or the next one that opens. */
  nextEnd(): Promise<void> {
    return next(this.endedEvent);
  }

  /** Completes when the driver has also seen what became of his check, or has put the device away after it. */
  async untilLeft(): Promise<void> {
    const isShown = () => this.appStack.getModulesForWorkflow(WORKFLOW).some(({ isDone }) => isDone);
    while (this.isDriverAtWork() || (isShown() && !this.isPutAway)) await next(this.leavingEvent);
  }

  /** The screen went off or nobody has touched the device for long, or somebody took it up. */
  notePresence(isPresent: boolean): void {
    this.isPutAway = !isPresent;
    this.leavingEvent.dispatch();
  }

  /** The check of this module is signed and stored. What it still shows keeps nobody waiting. */
  end(module: Module): void {
    module.isDone = true;
    this.tellOfEnd();
  }

  private find(): Module | undefined {
    return this.appStack.getModulesForWorkflow(WORKFLOW).find(({ isDone }) => !isDone);
  }

  private noteTouch(event: Event): void {
    this.isPutAway = false;
    const now = elapsedTime();
    const check = this.find();
    if (now - this.touchTime >= LONGEST_BREAK) {
      this.returnTime = now;
      this.left = check;
    }
    this.touchTime = now;
    // Below another page he may not know of it.
    if (!check?.isTopModule()) return;
    this.left = undefined;
    if (isEntry(event)) this.returnTime = Number.NEGATIVE_INFINITY;
  }

  private tellOfEnd(): void {
    if (!this.isOpen()) this.endedEvent.dispatch();
  }
}
