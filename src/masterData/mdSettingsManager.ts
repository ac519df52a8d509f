import { Container, Inject } from '../core/dependencyInjection';
import { ErrorHandler } from '../core/errorHandler';
import { MdSettings } from './mdSettings';

/** A service that reads its data from the settings, and again after each change of them. */
export abstract class MdSettingsManager {
  @Inject(() => MdSettings) readonly mdSettings!: MdSettings;
  @Inject(() => ErrorHandler) readonly errorHandler!: ErrorHandler;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  async initialize(): Promise<void> {
    this.mdSettings.addListener(this.tryUpdate, this);
    this.readFirst();
  }

  /** Reads the data from the settings. If that fails, the error is reported and the former data stay. */
  tryUpdate(): void {
    try {
      this.update();
    } catch (error) {
      this.errorHandler.notifyError(error as Error);
    }
  }

  protected readFirst(): void {
    this.tryUpdate();
  }

  protected abstract update(): void;
}
