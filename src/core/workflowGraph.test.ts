/*
 * Checks how `WorkflowGraph` picks the next step, without running any step. `makeFlow` builds a
 * graph, collects its faults in an array and offers `choose`, which asks for the step that follows
 * a given result. Pushing visited steps onto the call stack is the engine's task, so tests that go
 * back fill the stack themselves.
 */
import { expect, test } from 'vitest';
import { Connection } from './connection';
import { Step } from './step';
import { StepResult } from './stepResult';
import { WorkflowGraph } from './workflowGraph';

class TestStep extends Step {
  readonly stepType = 'testStep';
  execute(): void {}
}

const KEEPS = { final: false, omitPush: false, cloneWithInitialResult: false };

function makeFlow(...stepIds: string[]) {
  const faults: string[] = [];
  const flow = new WorkflowGraph((fault) => faults.push(fault));
  const add = (id: string, flags = {}) =>
    flow.addStep(id, 'testStep', new TestStep(null!, null!, id, {}), { ...KEEPS, ...flags });
  for (const id of stepIds) add(id);
  // A step that is never on the call stack itself. "prev" from here therefore removes one entry,
  // where other steps remove two.
  add('aside', { omitPush: true });
  const choose = (from: string, result: unknown) =>
    flow.chooseNextStep(flow.getEntry(from)!, new StepResult(result));
  return { flow, faults, add, choose };
}

test.each([
  [[false], [false], [0, null, 'false']],
  ['success', [null, false, 'next', 'abort'], ['error']],
  ['every', ['error', undefined], []],
  [
    ['next', 'prev'],
    ['next', 'prev'],
    ['abort', true],
  ],
])('a connection for %j accepts %j, not %j', (results, taken, refused) => {
  const connection = new Connection(results, 'a');
  // Filtering for the wrong answers makes a failed test show the offending values.
  expect(taken.filter((result) => !connection.fitsResult(result))).toEqual([]);
  expect(refused.filter((result) => connection.fitsResult(result))).toEqual([]);
});

test('the connections of the step take precedence over those of its kind, and these over those of every step', () => {
  const { flow, choose } = makeFlow('a', 'b', 'c', 'd');
  // Connected in reverse order of precedence, so the order of the calls cannot explain the
  // outcome. "next" fits all three connections, "prev" the last two and "abort" only "every".
  flow.connect('every', new Connection('every', 'd'));
  flow.connect('TYPE:testStep', new Connection(['next', 'prev'], 'c'));
  flow.connect(['a', 'nowhere'], new Connection('next', 'b'));
  expect(['next', 'prev', 'abort'].map((result) => choose('a', result).entry.stepId)).toEqual([
    'b',
    'c',
    'd',
  ]);
});

// The columns are the follow step, the current step, the call stack, the expected step, the
// remaining stack and the fault. For "prev" from "c", the depth is 1 + 1 = 2: "b" and "c" are
// removed and "b" is returned. It is missing from the remaining stack because the engine pushes it
// again when it runs.
test.each([
  ['prev', 'c', ['start', 'a', 'b', 'c'], 'b', ['start', 'a']],
  ['prev', 'a', ['start', 'a'], 'start', []],
  ['prev', 'aside', ['start', 'a', 'b'], 'b', ['start', 'a']],
  ['prev-2', 'c', ['start', 'a', 'b', 'c'], 'a', ['start']],
  ['prev-5', 'c', ['start', 'a', 'b', 'c'], 'start', [], 'Not enough previous steps (6 / 4) on call stack'],
  ['prev: a', 'c', ['start', 'a', 'b', 'a', 'c'], 'a', ['start', 'a', 'b']],
  ['prev:b', 'c', ['start', 'a', 'c'], 'b', ['start'], 'No previous step "b" found in call stack'],
  ['first', 'b', ['start', 'a', 'b'], 'a', ['start']],
  ['first', 'aside', ['start'], 'start', []],
  ['first', 'aside', [], 'start', []],
  ['self', 'b', ['start', 'a', 'b'], 'b', ['start', 'a']],
  ['self', 'aside', ['start', 'a'], 'aside', ['start', 'a']],
  ['  b  ', 'a', ['start', 'a'], 'b', ['start', 'a']],
  ['', 'a', ['start', 'a'], 'start', [], 'No further step configured'],
  ['result', 'a', ['start', 'a'], 'start', [], 'Further step "RESULT" not found'],
  ['nowhere', 'a', ['start', 'a'], 'start', [], 'Further step "nowhere" not found'],
])('%j from %s after %j leads to %s', (followStep, from, stack, next, rest, fault?: string) => {
  const { flow, faults, choose } = makeFlow('a', 'b', 'c');
  flow.callStack.push(...stack);
  flow.connect(from, new Connection('every', followStep));
  // Creates an entry without a step, so "nowhere" is a known id that still cannot run.
  flow.connect('nowhere', new Connection('every', 'a'));
  expect(choose(from, 'RESULT').entry.stepId).toBe(next);
  expect(flow.callStack).toEqual(rest);
  expect(faults).toEqual(fault ? [`${fault} for step "${from}" with result "RESULT".`] : []);
});

test('the result can name the next step, but only as a text', () => {
  const { flow, faults, choose } = makeFlow('a', 'b');
  flow.connect('a', new Connection('every', 'result', { x: 1 }));
  expect(choose('a', 'b')).toMatchObject({ entry: { stepId: 'b' }, params: { x: 1 } });
  // The value true is not looked up as an id, so the workflow restarts.
  expect(choose('a', true).entry.stepId).toBe('start');
  expect(faults).toEqual(['No further step configured for step "a" with result "true".']);
});

test('each visit of a menu is a step of its own, which keeps the result that led there', () => {
  const { flow, add, choose } = makeFlow('a');
  add('menu', { cloneWithInitialResult: true, final: true });
  flow.connect('a', new Connection('every', 'menu'));
  const copies = ['x', 'y'].map((result) => choose('a', result).entry);
  expect(copies.map(({ stepId }) => stepId)).toEqual(['menu__0', 'menu__1']);
  expect(copies[1]).toMatchObject({
    step: { stepId: 'menu__1' },
    initialResult: { result: 'y' },
    final: true,
  });

  // Added after the copies were made, yet it applies to them, because they share the menu's list
  // of connections. Going back returns the first copy itself, with its old result, and makes no
  // new one.
  flow.connect('menu', new Connection('prev', 'prev'));
  flow.callStack.push('start', 'menu__0', 'menu__1');
  expect(choose('menu__1', 'prev').entry).toBe(copies[0]);
});

test('the fifth result without a next step within ten seconds stops the workflow', () => {
  const { choose } = makeFlow('a');
  // The current restart is counted too, so four are tolerated and the fifth throws.
  for (let turn = 0; turn < 4; turn++) expect(choose('a', 'next').entry.stepId).toBe('start');
  expect(() => choose('a', 'next')).toThrow('Workflow was restarted too many times!');
});
