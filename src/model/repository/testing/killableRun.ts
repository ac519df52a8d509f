import type { SQLitePlugin } from '../../../device/sqlite/plugin';

/** A run of the app that can be killed at any call of the database. The next run has to use the original plugin. */
export class KillableRun {
  private callsToLive = Number.POSITIVE_INFINITY;
  private die?: () => void;

  /** The plugin for this run only. */
  readonly plugin: SQLitePlugin = {
    open: (request) => this.original.open(request),
    close: (request) => this.original.close(request),
    delete: (request) => this.original.delete(request),
    export: (request) => this.original.export(request),
    execute: (...call) => {
      // The calls of a killed app no longer reach the engine.
      if (this.callsToLive-- > 0) this.original.execute(...call);
      else this.die?.();
    },
  };

  constructor(private readonly original: SQLitePlugin) {}

  /** Returns whether the work has ended within this number of calls. Otherwise the run is dead. */
  survives(calls: number, work: () => Promise<unknown>): Promise<boolean> {
    this.callsToLive = calls;
    const death = new Promise<boolean>((resolve) => {
      this.die = () => resolve(false);
    });
    return Promise.race([work().then(() => true), death]);
  }
}
