import type { CallParams } from '../contracts/baseVm';
import type { Module } from './module';

export interface ModuleParams {
  /** The module needs no tours, so it can start before the app has read the stored ones. */
  withoutTours?: boolean;
  /** The module starts without being shown, and without blocking input. */
  background?: boolean;
  /** Every call of the route starts another module. */
  multipleInstance?: boolean;
  /** While the module is on top, no other module gets above it. */
  forceTopMost?: boolean;
  /** A further call of the route does not move the module to the top. */
  omitPushOnRestart?: boolean;
}

export interface RouteParams {
  workflow: string;
  /** Path of the module's settings. */
  settings: string;
  callParams: CallParams;
  moduleParams: ModuleParams;
}

export class Route {
  /** The running module, which gets further calls of the route. */
  instance: Module | null = null;

  constructor(
    readonly route: string,
    readonly description: string,
    readonly params: RouteParams,
  ) {}

  registerInstance(module: Module): void {
    this.instance = module;
  }

  unregisterInstance(module: Module): void {
    if (this.instance === module) this.instance = null;
  }
}
