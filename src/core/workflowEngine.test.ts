/*
 * Runs small workflows through a real `WorkflowEngine` and checks the final result, the visited
 * steps, the signals and the log. `makeEngine` turns plain functions into steps and connects them,
 * `start` feeds in the result "start", and the engine then calls the functions through `TestStep`.
 * A step that runs leaves its id in `visits`, while spies record log entries, notified errors and
 * console warnings. The tests share these records, so they are emptied before each test.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { Reporting, ReportingLevel } from '../device/reporting';
import { Container } from './dependencyInjection';
import { ErrorHandler } from './errorHandler';
import { PlatformError } from './errors';
import { PromiseHolder } from './promiseHolder';
import { Step } from './step';
import { StepResult } from './stepResult';
import type { StepParams } from './workflowDefinition';
import { WorkflowEngine } from './workflowEngine';

type Behaviour = (previous: StepResult, params: StepParams) => unknown;
type Link = Parameters<WorkflowEngine['connect']>;

/**
 * The spies see the engine's calls only because the container gives the engine these same
 * instances.
 */
const reporting = Container.get(Reporting);
const notifyError = vi.spyOn(Container.get(ErrorHandler), 'notifyError');
const report = vi.spyOn(reporting, 'report');
vi.spyOn(console, 'error').mockImplementation(() => undefined);
/**
 * The engine writes a fault here only while `mox.reportToConsole` is off, which the failure tests
 * rely on.
 */
const warn = vi.spyOn(console, 'warn').mockImplementation(() => undefined);

let visits: string[];
beforeEach(() => {
  visits = [];
  // Clears the recorded calls but keeps the mock implementations, so the console stays silent.
  vi.clearAllMocks();
});

class TestStep extends Step {
  readonly stepType = 'testStep';

  execute(connectionParams: StepParams, previous: StepResult): unknown {
    // Recorded before the behaviour runs, so a step that throws or never finishes counts as
    // visited too.
    visits.push(this.stepId);
    return (this.stepParams.behave as Behaviour)(previous, connectionParams);
  }
}

/** Returns an engine with these steps and connections. A step is final if its name ends with "!". */
function makeEngine(steps: Record<string, Behaviour>, ...links: Link[]): WorkflowEngine {
  const engine = new WorkflowEngine('test');
  for (const [name, behave] of Object.entries(steps)) {
    const id = name.replace('!', '');
    const params = { behave, report: () => ({ values: ['step', id] }) };
    engine.addStep(id, 'testStep', new TestStep(null!, null!, id, params), name.endsWith('!'));
  }
  for (const link of links) engine.connect(...link);
  return engine;
}

const start = (engine: WorkflowEngine) => engine.start(new StepResult('start'));
/**
 * The timer fires after the promise callbacks that are already queued, so a waiting engine has had
 * its chance to continue.
 */
const settle = () => new Promise((resolve) => setTimeout(resolve));

test('the first steps run before `start` returns, and the workflow continues when a waiting step is done', async () => {
  const saving = new PromiseHolder<unknown>();
  const engine = makeEngine(
    {
      // The promise is wrapped in a result whose additional information outlives the wait: "saved"
      // reaches "b" together with "after start".
      a: ({ result }) => new StepResult(saving.promise, `after ${result}`),
      'b!': ({ result, addInfo }, { x }) => [result, addInfo, x],
    },
    ['start', 'every', 'a'],
    ['a', 'saved', 'b', { x: 1 }],
  );
  const end = start(engine);
  expect(visits).toEqual(['a']);
  expect(engine.getCurrentStep()?.stepId).toBe('a');
  expect(['saved', 'lost'].map((result) => engine.isCurrentStepResultAvailable(result))).toEqual([
    true,
    false,
  ]);

  saving.resolve('saved');
  expect((await end).result).toEqual(['saved', 'after start', 1]);
});

test('every change of the current step is signalled before and after it runs', () => {
  const changes: unknown[] = [];
  // Nothing here waits, so the list is complete when `start` returns. The depth grows from 1 to 2
  // because "start" stays on the call stack.
  const engine = makeEngine({ 'a!': () => changes.push('a runs') }, ['start', 'every', 'a']);
  engine.addListener((...values) => changes.push(values));
  start(engine);
  expect(changes).toEqual([
    ['start', 1, 'start', 'preparing'],
    ['start', 1, 'start', 'executing'],
    ['a', 2, 'a', 'preparing'],
    'a runs',
    ['a', 2, 'a', 'executing'],
  ]);
});

test('the log contains the steps of the workflow and the values that they report, but no objects', async () => {
  const engine = makeEngine(
    { a: async () => 'next', 'b!': () => ({ secret: 1 }) },
    ['start', 'every', 'a'],
    ['a', 'next', 'b'],
  );
  await start(engine);
  const records = report.mock.calls.filter(([level]) => level === ReportingLevel.NORMAL);
  expect(records.map(([, tags, module, , text, values]) => [tags, module, text, values])).toEqual([
    [['workflow'], 'core/workflowEngine', 'test: "start" - step finished sync, Result: "start"', undefined],
    [['workflow'], 'core/workflowEngine', 'test: "a" - step finished async, Result: "next"', ['step', 'a']],
    [
      ['workflow'],
      'core/workflowEngine',
      'test: "b" - step (finished) final, Result: [object Object]',
      ['step', 'b'],
    ],
  ]);
});

const offline = new PlatformError('offline');
const fault = new TypeError('undefined is not a function');
const rejectWith = (reason: unknown) => () => Promise.reject(reason);
const throwing = (reason: unknown) => () => {
  throw reason;
};

// The third column holds the result and its additional information, the fourth the errors that are
// notified. An exception in a step that is not final becomes a rejected promise and takes the same
// path as a rejection. A plain value is no `Error`, so it becomes the result itself, without a
// warning or notification.
test.each([
  ['an expected failure', rejectWith(offline), ['error', offline], [offline]],
  ['an unexpected failure', rejectWith(fault), ['error', fault], [fault]],
  ['an exception', throwing(fault), ['error', fault], [fault]],
  ['a rejection with a plain value', rejectWith('cancelled'), ['cancelled', undefined], []],
])(
  '%s becomes a result, by which the next step is chosen, and the console names the failed step',
  async (_name, behave, result, notified) => {
    const engine = makeEngine(
      { a: behave, 'b!': (previous) => previous },
      ['start', 'every', 'a'],
      ['a', 'every', 'b'],
    );
    const end = await start(engine);
    expect([end.result, end.addInfo]).toEqual(result);
    expect(notifyError.mock.calls.map(([error]) => error)).toEqual(notified);
    expect(warn.mock.calls).toEqual(notified.map((error) => [`test: "a" - step failed: ${error}`]));
  },
);

test('a final step ends the workflow at once, even with a pending result, and with an error if it throws', async () => {
  const pending = new Promise(() => undefined);
  const waiting = makeEngine({ 'a!': () => pending }, ['start', 'every', 'a']);
  // The engine checks for a final step before it checks for a promise. The promise stays inside
  // the `StepResult`, so this `await` does not wait for it.
  expect((await start(waiting)).result).toBe(pending);
  const failing = makeEngine({ 'a!': throwing(fault) }, ['start', 'every', 'a']);
  expect(await start(failing)).toEqual(new StepResult('error', fault));
});

test('a workflow without a next step makes `start` throw, or ends with an error if it has waited before', async () => {
  const message = 'Workflow was restarted too many times!';
  expect(() => start(makeEngine({}, ['start', 'unknown', 'a']))).toThrow(message);

  // Each "lost" fits no connection and causes a restart, which runs "a" again. The fifth restart
  // throws after a wait, when `start` has long returned, so the engine turns the error into the
  // final result.
  const engine = makeEngine({ a: async () => 'lost' }, ['start', 'every', 'a'], ['a', 'next', 'a']);
  expect(await start(engine)).toMatchObject({ result: 'error', addInfo: { message } });
  expect(visits).toHaveLength(5);
});

test.each(['prev-3', 'first', 'self'])(
  'a workflow that leads from its start to %j is stopped',
  (followStep) => {
    // These words lead to the start step itself, so the limit on restarts does not count them. The
    // limit of 100 starts in one run ends the loop at the 101st; without it, `start` would never
    // return.
    const engine = makeEngine({}, ['start', 'every', followStep]);
    expect(() => start(engine)).toThrow('Workflow was restarted too many times!');
  },
);

test('a destroyed engine runs no further step, whether it waited or a step destroyed it', async () => {
  const saving = new PromiseHolder<unknown>();
  const waiting = makeEngine(
    { a: () => saving.promise, b: () => 'next' },
    ['start', 'every', 'a'],
    ['a', 'every', 'b'],
  );
  // Not awaited, because `destroy` does not settle the promise of the end.
  start(waiting);
  waiting.destroy();
  saving.resolve('next');
  const leaving = makeEngine(
    { c: () => leaving.destroy(), b: () => 'next' },
    ['start', 'every', 'c'],
    ['c', 'every', 'b'],
  );
  start(leaving);
  await settle();
  expect(visits).toEqual(['a', 'c']);
});

test('a result from outside is only logged if the step accepts none', () => {
  const engine = makeEngine({ a: () => new Promise(() => undefined) }, ['start', 'every', 'a']);
  start(engine);
  // `TestStep` offers no `resolve`, so the result is dropped after logging and "a" keeps waiting.
  engine.resolveCurrentStep(new StepResult('prev'));
  const texts = report.mock.calls
    .filter(([level]) => level === ReportingLevel.IMPORTANT)
    .map((call) => call[4]);
  expect(texts).toEqual(['test: "a" - step cannot be resolved async, Result: "prev"']);
});
