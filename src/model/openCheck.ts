import { AppStack } from '../core/appStack';
import { Container, Inject, Service } from '../core/dependencyInjection';
import type { Module } from '../core/module';
import { Router } from '../core/router';
import { Signal } from '../core/signal';
import { elapsedTime } from '../core/time';

/** As its route describes it. */
const WORKFLOW = 'vehicleCheck';
/** Whoever is called away for less finds his check as he left it. */
const LONGEST_BREAK = 60 * 60_000;
/** The device has slept during a longer one, and hears only now what the office has changed meanwhile. */
const LONGEST_WAKING = 30_000;
const TOUCHES = ['touchstart', 'mousedown', 'keydown', 'input'];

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
  /** The check that was open at the last touch. */
  private touched?: Module;
  /** Of the last touch, and of the first one after a break; by `elapsedTime`. */
  private touchTime = elapsedTime();
  private returnTime = Number.NEGATIVE_INFINITY;

  constructor() {
    Container.fillInjectionsOf(this);
    this.appStack.onModuleRemoved((module) => {
      if (module.workflow.name === WORKFLOW && !module.isDone) this.tellOfEnd();
    });
    const noteTouch = () => this.noteTouch();
    for (const type of TOUCHES)
      globalThis.document?.addEventListener(type, noteTouch, { capture: true, passive: true });
  }

  isOpen(): boolean {
    return !!this.find();
  }

  /**
   * From his first touch on the check until an hour after the last one; after a longer break again in half a minute. A
   * check that has opened by itself, or that was left, keeps nobody waiting.
   */
  isDriverAtWork(): boolean {
    const check = this.find();
    if (!check || check !== this.touched) return false;
    // What he has entered is being stored or sent.
    if (check.getCurrentStep(true)?.stepType !== 'viewStep') return true;
    const now = elapsedTime();
    return now - this.touchTime < LONGEST_BREAK && now - this.returnTime >= LONGEST_WAKING;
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
    this.router.restart(check);
    // What lies above the check stays there.
    if (top !== check) top.pushToTop();
  }

  /** Completes when no check is open: at once, when there is none. */
  async untilEnded(): Promise<void> {
    while (this.isOpen())
      await new Promise<void>((resolve) => {
        const end = () => {
          this.endedEvent.remove(end);
          resolve();
        };
        this.endedEvent.add(end);
      });
  }

  /** The check of this module is signed and stored. What it still shows keeps nobody waiting. */
  end(module: Module): void {
    module.isDone = true;
    this.tellOfEnd();
  }

  private find(): Module | undefined {
    return this.appStack.getModulesForWorkflow(WORKFLOW).find(({ isDone }) => !isDone);
  }

  private noteTouch(): void {
    const now = elapsedTime();
    if (now - this.touchTime >= LONGEST_BREAK) this.returnTime = now;
    this.touchTime = now;
    this.touched = this.find();
  }

  private tellOfEnd(): void {
    if (!this.isOpen()) this.endedEvent.dispatch();
  }
}
