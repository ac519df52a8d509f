import type { CallParams } from '../contracts/baseVm';
import type { Module } from './module';

export interface ModuleParams {
  /** Asks for no tours: it begins before the app has read those of its last run. */
  withoutTours?: boolean;
  /** Starts unseen, and without a sign that something loads. */
  background?: boolean;
  /** Every call of the route starts a module of its own. */
  multipleInstance?: boolean;
  /** Nothing gets above it while it is on top. */
  forceTopMost?: boolean;
  /** A further call of the route leaves it at its place among the pages. */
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
  /** The running module that further calls of the route go to. */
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
