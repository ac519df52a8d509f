import { Container, Inject } from '../core/dependencyInjection';
import { ErrorHandler } from '../core/errorHandler';
import { MdSettings } from './mdSettings';

/** A service whose data is taken from the settings, anew after each change of these. */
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

  /** A failure is reported; the data stays as it was. */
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
