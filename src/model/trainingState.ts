import { Container, Inject, Service } from '../core/dependencyInjection';
import { Signal } from '../core/signal';
import { TRAINING_TOURS } from './repository/trainingBackup';
import { StoredTexts } from './storedTexts';
import { WebService } from './webservice/webservice';

/** The state of practice. While it is "ending", the real data replace the practised ones, and both are incomplete. */
type TrainingPhase = 'off' | 'on' | 'ending';

/** Knows whether the driver practises. Only `TrainingMode` changes that. */
@Service()
export class TrainingState {
  @Inject(() => StoredTexts) private readonly texts!: StoredTexts;
  @Inject(() => WebService) private readonly webService!: WebService;

  readonly trainingModeChangedEvent = new Signal<[enabled: boolean]>();
  /**
   * Dispatched when the real data are back after training mode. Parts that hold a copy of them must read them again. If
   * training mode ends while the app starts, nothing is dispatched, because nobody has read any data yet.
   */
  readonly practiceEndedEvent = new Signal();
  state: TrainingPhase = 'off';

  constructor() {
    Container.fillInjectionsOf(this);
    this.texts.subscribe(TRAINING_TOURS, (text) => this.switch(text === 'true' ? 'on' : 'off'));
  }

  /** Whether the driver practises, so that most of their entries are not sent. */
  isTrainingModeEnabled(): boolean {
    return this.state === 'on';
  }

  switch(state: TrainingPhase): void {
    this.state = state;
    this.webService.setTrainingMode(state === 'on');
  }
}
