import { Container, Inject, Service } from '../core/dependencyInjection';
import { Signal } from '../core/signal';
import { PRACTISED_TOURS } from './repository/practice';
import { StoredTexts } from './storedTexts';
import { WebService } from './webservice/webservice';

/** While practice ends, the device has neither what was practised nor all that is real. */
type PracticeState = 'off' | 'on' | 'ending';

/** Whether the driver practises. `TrainingMode` changes it; all others only ask. */
@Service()
export class Practice {
  @Inject(() => StoredTexts) private readonly texts!: StoredTexts;
  @Inject(() => WebService) private readonly webService!: WebService;

  readonly trainingModeChangedEvent = new Signal<[enabled: boolean]>();
  /**
   * The device has again what it had before training mode: whoever holds something of it reads it anew. At a start
   * nobody does yet.
   */
  readonly practiceEndedEvent = new Signal();
  state: PracticeState = 'off';

  constructor() {
    Container.fillInjectionsOf(this);
    this.texts.follow(PRACTISED_TOURS, (text) => this.switch(text === 'true' ? 'on' : 'off'));
  }

  /** Nothing that is entered leaves the device. */
  isTrainingModeEnabled(): boolean {
    return this.state === 'on';
  }

  switch(state: PracticeState): void {
    this.state = state;
    this.webService.setTrainingMode(state === 'on');
  }
}
