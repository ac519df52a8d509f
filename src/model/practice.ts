import { Container, Inject, Service } from '../core/dependencyInjection';
import { Signal } from '../core/signal';
import { PRACTISED_TOURS } from './repository/practice';
import { StoredTexts } from './storedTexts';
import { WebService } from './webservice/webservice';

/** Whether the driver practises. `TrainingMode` changes it; all others only ask. */
@Service()
export class Practice {
  @Inject(() => StoredTexts) private readonly texts!: StoredTexts;
  @Inject(() => WebService) private readonly webService!: WebService;

  readonly trainingModeChangedEvent = new Signal<[enabled: boolean]>();
  /** The device has what it had before training mode. */
  readonly practiceEndedEvent = new Signal();
  /** The tours of the device are those of training mode. */
  hasPractisedTours = false;
  private isOn = false;

  constructor() {
    Container.fillInjectionsOf(this);
    this.texts.follow(PRACTISED_TOURS, (text) => {
      this.hasPractisedTours = text === 'true';
      this.switch(this.hasPractisedTours);
    });
  }

  isTrainingModeEnabled(): boolean {
    return this.isOn;
  }

  /** Nothing that is entered leaves the device. */
  switch(isOn: boolean): void {
    this.isOn = isOn;
    this.webService.setTrainingMode(isOn);
  }
}
