/*
 * Tests how the package registry compiles module definitions into workflows and which registration
 * wins. All tests share the registry of the container, and a compiled workflow stays in it, so
 * each test needs names of its own. `compile` registers a small module and returns its compiled
 * parameters, and `call` runs one of them with the inputs that a running workflow would pass: the
 * view model, the previous result and its additional info.
 */
import { expect, test, vi } from 'vitest';
import { Container } from './dependencyInjection';
import { ErrorHandler } from './errorHandler';
import { registerModule, registerRoutes, registerWorkflow, UserPackage } from './userPackage';
import type { StepParams, WorkflowSteps } from './workflowDefinition';

const userPackage = Container.get(UserPackage);
/**
 * The spy replaces the real handler, so the expected compile error is only recorded.
 */
const notifyError = vi.spyOn(Container.get(ErrorHandler), 'notifyError').mockReturnValue();

/** The compiled parameters of a view step, and of the connection that leads to it. */
function compile(name: string, params: StepParams, connectionParams?: StepParams): StepParams[] {
  const workflow: WorkflowSteps = {
    steps: [{ id: 'a', type: 'viewStep', params }],
    flow: [{ steps: 'start', results: 'every', followStep: 'a', params: connectionParams }],
  };
  // The module is only stored here. `getWorkflow` compiles it, so errors in its texts are reported
  // by that call.
  registerModule(name, () => ({ defineWorkflow: () => workflow }));
  const { steps, flow } = userPackage.getWorkflow(name)!;
  return [steps[0].params, flow[0].params!];
}

const call = (param: unknown, ...inputs: unknown[]) =>
  (param as (...inputs: unknown[]) => unknown)(...inputs);

test('texts of a module are expressions, which can use members of the view model and the previous result', () => {
  const [params, connectionParams] = compile(
    'expressions',
    { template: "'modules/menu'", count: 5, view: 'callParams.view', all: '[viewmodel.b, prevResult, b]' },
    { result: 'greet(prevResultAddInfo)' },
  );
  // The view model has its own `prevResult` to show that the input of that name takes precedence.
  // `greet` reads `this.b`, so it only works if the expression calls it as a method of the view
  // model.
  const viewmodel = {
    callParams: { view: 'list' },
    b: 'member',
    prevResult: 'hidden by the input',
    greet(name: string) {
      return `${this.b} ${name}`;
    },
  };
  const inputs = [viewmodel, 'result', 'info'];
  // Values that are not texts stay as they are and do not become functions.
  expect(params.count).toBe(5);
  expect(call(params.template, ...inputs)).toBe('modules/menu');
  expect(call(params.view, ...inputs)).toBe('list');
  expect(call(params.all, ...inputs)).toEqual(['member', 'result', 'member']);
  expect(call(connectionParams.result, ...inputs)).toBe('member info');
});

test('a page gets the parameters of its view step at each run, except those for the step itself', () => {
  // These five parameters belong to the step itself and must not reach the page, not even the
  // module's own `viewParams`, whose place the compiled function takes.
  const own = { template: "'a'", includes: '({})', settingsName: "''", report: '0', viewParams: "'b'" };
  const [{ viewParams }] = compile('viewParams', { ...own, text: 'prevResult', count: 5 });
  // The same compiled function runs twice with the results 1 and 2. A value computed once at
  // compile time would give the same `text` both times.
  expect([1, 2].map((result) => call(viewParams, {}, result))).toEqual([
    { text: 1, count: 5 },
    { text: 2, count: 5 },
  ]);
});

test('a text that does not compile is reported with its workflow and left out', () => {
  const [params] = compile('broken', { text: 'a +', other: '1' });
  expect(Object.keys(params)).toEqual(['other', 'viewParams']);
  // The pattern ends at the first character of the engine's own message, because its wording
  // differs between JavaScript engines.
  expect(notifyError).toHaveBeenCalledWith(
    expect.objectContaining({
      message: expect.stringMatching(
        /^CodeBinder: Unable to parse binding \(broken\): \{a \+\}; - Message: "\w/,
      ),
    }),
  );
});

test('a workflow takes precedence over a module of the same name, and a module is compiled once', () => {
  const defineWorkflow = vi.fn(() => ({ steps: [], flow: [] }));
  registerModule('both', () => ({ defineWorkflow }));
  const workflow = { steps: [], flow: [] };
  registerWorkflow('both', workflow);
  expect(userPackage.getWorkflow('both')).toBe(workflow);
  expect(defineWorkflow).not.toHaveBeenCalled();

  registerModule('once', () => ({ defineWorkflow }));
  const first = userPackage.getWorkflow('once');
  // This second registration comes too late: the name already has a compiled workflow, which is
  // returned as the same object. The mock is shared with "both" above, so one call in total also
  // confirms that "both" was never compiled.
  registerModule('once', () => ({ defineWorkflow }));
  expect(userPackage.getWorkflow('once')).toBe(first);
  expect(defineWorkflow).toHaveBeenCalledTimes(1);
  expect(userPackage.getWorkflow('never')).toBeUndefined();
});

test('routes stay in the order in which they were registered', () => {
  // The route "a" is registered twice and both entries must remain. The list is compared as a
  // whole, so no other test here may register routes.
  registerRoutes(['a', '', 'w', 's'], ['b', '', 'w', 's']);
  registerRoutes(['a', '', 'w2', 's']);
  expect(userPackage.getRegisteredRoutes().map(([route, , workflow]) => route + workflow)).toEqual([
    'aw',
    'bw',
    'aw2',
  ]);
});
