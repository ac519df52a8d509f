import { Container, Inject, Service } from '../core/dependencyInjection';
import { OpenCheck } from './openCheck';
import { Registration } from './registration/registration';
import { isForOthers } from './registration/registrationItems';
import { CHANGES_IN_TRAINING, OFFICE_CHANGES } from './repository/trainingBackup';
import { StoredList } from './storedList';
import { StoredTexts } from './storedTexts';
import { TrainingState } from './trainingState';

/** The name of a push, and its data. */
type Change = [name: string, data: unknown];

/**
 * For each push, the function that applies it. The function resolves when its writes have begun, and does not wait for
 * the back-end.
 */
export type OfficeActions = Record<string, (data: never) => unknown>;

/**
 * Applies changes that the office makes: registrations, couplings and log-offs. They wait while the driver is working
 * on a check, because the driver has to sign for the vehicle that was checked. An open check that nobody is working on
 * starts again if it is for another driver or vehicle after the change. In training mode, a change applies to practice
 * first, and to the real data afterwards.
 */
@Service()
export class OfficeChanges {
  @Inject(() => StoredTexts) private readonly texts!: StoredTexts;
  @Inject(() => OpenCheck) private readonly openCheck!: OpenCheck;
  @Inject(() => TrainingState) private readonly trainingState!: TrainingState;
  @Inject(() => Registration) private readonly registration!: Registration;

  private readonly waiting: StoredList<Change>;
  /** Changes that were applied in training mode, and still have to be applied to the real data. */
  private readonly practised: StoredList<Change>;
  /** The functions that apply the changes. Missing until the app can do that. */
  private actions?: OfficeActions;
  private running: Promise<void> = Promise.resolve();

  constructor() {
    Container.fillInjectionsOf(this);
    this.waiting = new StoredList(this.texts, OFFICE_CHANGES);
    this.practised = new StoredList(this.texts, CHANGES_IN_TRAINING);
    this.openCheck.endedEvent.add(() => this.carryOut());
    this.trainingState.practiceEndedEvent.add(() => this.carryOut());
    this.registration.answerIgnoredEvent.add(() => this.note('renewRegistration', {}));
  }

  /** Applies the changes that the last run of the app has left. */
  start(actions: OfficeActions): void {
    this.actions = actions;
    this.carryOut();
  }

  /** Stores a change, and applies it as soon as possible. Resolves when it is applied or has to wait. */
  async note(name: string, data: unknown): Promise<void> {
    await this.waiting.add([name, data]);
    await this.carryOut();
  }

  /** Whether any change has not been applied to the real data yet. */
  isAnyLeft(): boolean {
    return !this.waiting.isEmpty() || !this.practised.isEmpty();
  }

  /** Applies the stored changes. Resolves when each change is applied or has to wait. Never rejects. */
  carryOut(): Promise<void> {
    this.running = this.running.then(() => this.carryOutAll());
    return this.running;
  }

  private async carryOutAll(): Promise<void> {
    const { actions, trainingState, practised } = this;
    if (!actions) return;
    const act = async ([name, data]: Change) => {
      const former = this.registration.getRegistration().clone();
      await actions[name]?.(data as never);
      if (isForOthers(former, this.registration.getRegistration())) this.openCheck.restart();
    };
    const isFree = () => !this.openCheck.isDriverAtWork() && trainingState.state !== 'ending';
    await practised.carryOut(act, () => isFree() && !trainingState.isTrainingModeEnabled());
    await this.waiting.carryOut(async (change) => {
      if (trainingState.isTrainingModeEnabled()) await practised.add(change);
      await act(change);
    }, isFree);
  }
}
