import { Container, Inject, Service } from '../core/dependencyInjection';
import { OpenCheck } from './openCheck';
import { Practice } from './practice';
import { isForOthers } from './registration/items';
import { Registration } from './registration/registration';
import { CHANGES_IN_PRACTICE, OFFICE_CHANGES } from './repository/practice';
import { StoredList } from './storedList';
import { StoredTexts } from './storedTexts';

/** By the name of the push, with what came with it. */
type Change = [name: string, data: unknown];

/** What is done for each. It is done when its writes have begun: no answer of the back-end is waited for. */
export type OfficeActions = Record<string, (data: never) => unknown>;

/**
 * What the office registers, couples and logs off on this device. While the driver checks a vehicle it waits: he signs
 * for the one that he has looked at. A check that nobody works on begins anew with it. While he practises it takes effect
 * for that, and once more in earnest after it.
 */
@Service()
export class OfficeChanges {
  @Inject(() => StoredTexts) private readonly texts!: StoredTexts;
  @Inject(() => OpenCheck) private readonly openCheck!: OpenCheck;
  @Inject(() => Practice) private readonly practice!: Practice;
  @Inject(() => Registration) private readonly registration!: Registration;

  private readonly waiting: StoredList<Change>;
  private readonly practised: StoredList<Change>;
  /** Missing until the app can carry them out. */
  private actions?: OfficeActions;
  private running: Promise<void> = Promise.resolve();

  constructor() {
    Container.fillInjectionsOf(this);
    this.waiting = new StoredList(this.texts, OFFICE_CHANGES);
    this.practised = new StoredList(this.texts, CHANGES_IN_PRACTICE);
    this.openCheck.endedEvent.add(() => this.carryOut());
    this.practice.practiceEndedEvent.add(() => this.carryOut());
    this.registration.renewalMissedEvent.add(() => this.note('renewRegistration', {}));
  }

  /** What the last run of the app has left is done at once. */
  start(actions: OfficeActions): void {
    this.actions = actions;
    this.carryOut();
  }

  /** Completes when it is done, or waits. */
  async note(name: string, data: unknown): Promise<void> {
    await this.waiting.add([name, data]);
    await this.carryOut();
  }

  /** Whether something is still to be done in earnest. */
  isAnyLeft(): boolean {
    return !this.waiting.isEmpty() || !this.practised.isEmpty();
  }

  /** Completes when all is done that can be done now. It never fails. */
  carryOut(): Promise<void> {
    this.running = this.running.then(() => this.carryOutAll());
    return this.running;
  }

  private async carryOutAll(): Promise<void> {
    const { actions, practice, practised } = this;
    if (!actions) return;
    const act = async ([name, data]: Change) => {
      const former = this.registration.getRegistration().clone();
      await actions[name]?.(data as never);
      if (isForOthers(former, this.registration.getRegistration())) this.openCheck.beginAnew();
    };
    const isFree = () => !this.openCheck.isDriverAtWork() && practice.state !== 'ending';
    await practised.carryOut(act, () => isFree() && !practice.isTrainingModeEnabled());
    await this.waiting.carryOut(async (change) => {
      if (practice.isTrainingModeEnabled()) await practised.add(change);
      await act(change);
    }, isFree);
  }
}
