import { AppStack } from '../core/appStack';
import { Container, Inject, Service } from '../core/dependencyInjection';
import type { Module } from '../core/module';
import { Signal } from '../core/signal';

/** As its route describes it. */
const WORKFLOW = 'vehicleCheck';

/**
 * Whether the driver is checking a vehicle. He signs for the one that he has looked at: nobody puts another one in its
 * place meanwhile, and what would disturb him waits. A check is open until the page that says what became of it shows,
 * or until he gives it up.
 */
@Service()
export class OpenCheck {
  @Inject(() => AppStack) private readonly appStack!: AppStack;

  /** No check is open any more. */
  readonly endedEvent = new Signal();

  constructor() {
    Container.fillInjectionsOf(this);
    this.appStack.onModuleRemoved((module) => {
      if (module.workflow.name === WORKFLOW && !module.isDone) this.tellOfEnd();
    });
  }

  isOpen(): boolean {
    return this.appStack.getModulesForWorkflow(WORKFLOW).some(({ isDone }) => !isDone);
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

  private tellOfEnd(): void {
    if (!this.isOpen()) this.endedEvent.dispatch();
  }
}
