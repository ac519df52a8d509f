import { getBaseConfig } from '../contracts/mox';
import { Container, Inject } from '../core/dependencyInjection';
import { ErrorHandler, MOXError } from '../core/errorHandler';
import { Application } from './application';

/**
 * The entry point of the app, which remote support finds in the global object. Starts the app, and gets the errors that
 * no code has caught.
 */
export class MoxMain {
  @Inject(() => Application) private readonly application!: Application;
  @Inject(() => ErrorHandler) private readonly errorHandler!: ErrorHandler;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  initializeApplication(): Promise<void> {
    return this.application.initialize(getBaseConfig());
  }

  onGlobalError(...error: Parameters<typeof MOXError.fromGlobalError>): void {
    this.errorHandler.notifyError(MOXError.fromGlobalError(...error));
  }

  onGlobalPromiseError(error: Error): void {
    this.errorHandler.notifyError(MOXError.fromError(error, 'unhandledrejection'));
  }
}
