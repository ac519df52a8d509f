import type { Connection } from './connection';
import type { Step } from './step';
import type { StepResult } from './stepResult';
import { StartStep } from './steps/startStep';
import type { StepParams } from './workflowDefinition';

const START = 'start';

/**
 * A workflow restarts if it has no next step, because of an error in the configuration. After this many restarts within
 * RESTART_PERIOD milliseconds, it is stopped.
 */
const MOST_RESTARTS = 5;
const RESTART_PERIOD = 10_000;
/** The workflow is also stopped if it returns to its start more often than this without waiting for anything. */
const MOST_STARTS_IN_ONE_RUN = 100;

export interface StepFlags {
  final: boolean;
  omitPush: boolean;
  cloneWithInitialResult: boolean;
}

export interface StepEntry extends StepFlags {
  readonly stepId: string;
  stepType: string;
  /** Missing if the id only occurs in connections. */
  step?: Step;
  readonly connections: Connection[];
  /** The result that led to this step, if the step is a copy. Each run of the copy begins with this result. */
  readonly initialResult?: StepResult;
}

type RunnableEntry = StepEntry & { step: Step };

export interface NextStep {
  readonly entry: RunnableEntry;
  readonly params: StepParams;
}

const isRunnable = (entry: StepEntry | undefined): entry is RunnableEntry => !!entry?.step;

/** Like `String`, but never throws an error. */
export function toPlainText(value: unknown): string {
  try {
    return String(value);
  } catch {
    return Object.prototype.toString.call(value);
  }
}

/** The steps of a workflow, the connections between them and the way back. */
export class WorkflowGraph {
  /** Ids of the steps that "prev" can return to, the oldest first. */
  readonly callStack: string[] = [];
  private readonly entries = new Map<string, StepEntry>();
  private readonly typeConnections = new Map<string, Connection[]>();
  private readonly everyConnections: Connection[] = [];
  private copies = 0;
  private restartTimes: number[] = [];
  private startsInRun = 0;

  constructor(private readonly logFault: (fault: string) => void) {
    Object.assign(this.makeEntry(START), { stepType: START, step: new StartStep() });
  }

  getEntries(): readonly StepEntry[] {
    return [...this.entries.values()];
  }

  getEntry(stepId: string | undefined): StepEntry | undefined {
    return stepId === undefined ? undefined : this.entries.get(stepId);
  }

  addStep(stepId: string, stepType: string, step: Step, flags: StepFlags): void {
    Object.assign(this.makeEntry(stepId), { stepType, step }, flags);
  }

  connect(steps: string | readonly string[], connection: Connection): void {
    for (const source of typeof steps === 'string' ? [steps] : steps)
      this.getConnectionsFrom(source).push(connection);
  }

  start(): NextStep {
    this.callStack.length = 0;
    return { entry: this.entries.get(START) as RunnableEntry, params: {} };
  }

  /**
   * Returns the connection for a result. The step's own connections come first, then those of its kind, then those of
   * every step.
   */
  findConnection(from: StepEntry, result: unknown): Connection | undefined {
    const ofType = this.typeConnections.get(from.stepType) ?? [];
    return [...from.connections, ...ofType, ...this.everyConnections].find((connection) =>
      connection.fitsResult(result),
    );
  }

  /** Called before a run. In a run, steps follow one another without waiting for anything. */
  beginRun(): void {
    this.startsInRun = 0;
  }

  chooseNextStep(from: StepEntry, result: StepResult): NextStep {
    const logFault = (fault: string): void =>
      this.logFault(`${fault} for step "${from.stepId}" with result "${toPlainText(result.result)}".`);

    const connection = this.findConnection(from, result.result);
    const followStep = connection?.followStepId.trim();
    const target: unknown = followStep === 'result' ? result.result : followStep;
    if (!connection || !target || typeof target !== 'string') {
      logFault('No further step configured');
      return this.restart();
    }
    const stepId = this.followTo(target, from, logFault);
    const entry = this.entries.get(stepId);
    if (!isRunnable(entry)) {
      logFault(`Further step "${stepId}" not found`);
      return this.restart();
    }
    if (stepId === START && ++this.startsInRun > MOST_STARTS_IN_ONE_RUN) this.giveUp();
    return {
      entry: entry.cloneWithInitialResult ? this.copy(entry, result) : entry,
      params: connection.params,
    };
  }

  private makeEntry(stepId: string): StepEntry {
    let entry = this.entries.get(stepId);
    if (!entry) {
      const flags = { final: false, omitPush: false, cloneWithInitialResult: false };
      entry = { stepId, stepType: '', connections: [], ...flags };
      this.entries.set(stepId, entry);
    }
    return entry;
  }

  private getConnectionsFrom(source: string): Connection[] {
    if (source === 'every') return this.everyConnections;
    if (!/^type:/i.test(source)) return this.makeEntry(source).connections;
    const stepType = source.slice('type:'.length);
    const connections = this.typeConnections.get(stepType) ?? [];
    this.typeConnections.set(stepType, connections);
    return connections;
  }

  /**
   * Returns the id of the next step. If the workflow goes back to an earlier step, that step and all later ones are
   * removed from the call stack.
   */
  private followTo(followStep: string, from: StepEntry, logFault: (fault: string) => void): string {
    const { callStack } = this;
    const own = from.omitPush ? 0 : 1;
    const back = /^prev(?:-(\d+))?$/.exec(followStep);
    if (back) {
      const depth = Number(back[1] ?? 1) + own;
      if (depth > 0 && depth <= callStack.length) return callStack.splice(-depth)[0];
      logFault(`Not enough previous steps (${depth} / ${callStack.length}) on call stack`);
      callStack.length = 0;
      return START;
    }
    if (followStep.startsWith('prev:')) {
      const stepId = followStep.slice('prev:'.length).trim();
      const index = callStack.lastIndexOf(stepId);
      if (index < 0) logFault(`No previous step "${stepId}" found in call stack`);
      callStack.splice(index < 0 ? 1 : index);
      return stepId;
    }
    if (followStep === 'first') {
      const [start = START, first = start] = callStack;
      callStack.splice(callStack.length > 1 ? 1 : 0);
      return first;
    }
    if (followStep === 'self') {
      callStack.splice(callStack.length - own);
      return from.stepId;
    }
    return followStep;
  }

  /** Copies a step. The copy shares the connections, even those that are added later. */
  private copy(entry: RunnableEntry, initialResult: StepResult): RunnableEntry {
    const stepId = `${entry.stepId}__${this.copies++}`;
    const step = entry.step.clone(stepId);
    const copy = { ...entry, stepId, step, cloneWithInitialResult: false, initialResult };
    this.entries.set(stepId, copy);
    return copy;
  }

  private restart(): NextStep {
    // This is not the time of the device's clock, because the clock may be set meanwhile.
    const now = performance.now();
    this.restartTimes = [...this.restartTimes.filter((time) => now - time <= RESTART_PERIOD), now];
    if (this.restartTimes.length >= MOST_RESTARTS) this.giveUp();
    return this.start();
  }

  private giveUp(): never {
    throw new Error('Workflow was restarted too many times!');
  }
}
