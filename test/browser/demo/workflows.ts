/*
 * Builds a small vehicle check out of declarative steps and flow rows. A module with a menu starts
 * two sub-workflows, one that asks about the lights and one that takes a remark. What they hand
 * back is stored in the module's observables by `keepLights` and `keepRemark`, after which the
 * flow leads to the first step again. `finish` reads the lights and ends in the message step,
 * either with a fixed text or with the text of its error.
 */
import { observable } from 'knockout';
import { PlatformError } from '../../../src/core/errors';
import { registerModule, registerRoutes, registerWorkflow } from '../../../src/core/userPackage';
import { menu } from './menu';

/**
 * Asked in this order. The step `count` compares with the length, so another question needs no
 * change in the flow.
 */
const QUESTIONS = ['Do the headlights work?', 'Do the brake lights work?', 'Do the indicators work?'];
const NOT_CHECKED = 'not checked';

export function registerDemoWorkflows(): void {
  registerRoutes(
    ['startup', 'Walk around', 'demoCheckWf', 'demo'],
    ['remark', 'Remark', 'demoRemarkWf', 'demo'],
  );

  registerModule('demoCheckWf', () => ({
    extendViewmodel: () => {
      // `finish` compares with this same constant. Any other value counts as checked, so a defect
      // does not keep the driver from finishing.
      const lights = observable(NOT_CHECKED);
      const finish = async (): Promise<string> => {
        // Failing is a regular outcome here: the flow has a row for the result 'error' of
        // `finish`, which passes this message to the message step as its text.
        if (lights() === NOT_CHECKED) throw new PlatformError('The lights are not checked yet.');
        return 'finished';
      };
      return { menu, lights, remark: observable('none'), finish };
    },
    // String params are expressions here, so a literal needs inner quotes, as in "'demo/menu'",
    // while `prevResult` and `finish()` go without. The workflows registered below use plain
    // strings and functions instead.
    defineWorkflow: () => ({
      steps: [
        { id: 'menu', type: 'viewStep', params: { template: "'demo/menu'" } },
        { id: 'lights', type: 'workflowStep', params: { workflow: "'demoLightsWf'" } },
        { id: 'keepLights', type: 'setStateStep', params: { lights: 'prevResult' } },
        { id: 'remark', type: 'moduleStep', params: { route: "'remark'" } },
        { id: 'keepRemark', type: 'setStateStep', params: { remark: 'prevResultAddInfo' } },
        { id: 'forget', type: 'setStateStep', params: { remark: "'none'" } },
        { id: 'finish', type: 'functionStep', params: { func: 'finish()' } },
        {
          id: 'message',
          type: 'viewStep',
          params: { template: "'masterData/templates/demo/message'", text: "'The check is finished.'" },
        },
      ],
      flow: [
        { steps: 'start', results: 'every', followStep: 'menu' },
        { steps: 'menu', results: ['lights', 'remark', 'forget', 'finish'], followStep: 'result' },
        { steps: 'menu', results: 'prev', followStep: 'self' },
        { steps: ['lights', 'remark'], results: 'prev', followStep: 'prev' },
        { steps: 'lights', results: 'every', followStep: 'keepLights' },
        { steps: 'remark', results: 'every', followStep: 'keepRemark' },
        { steps: 'finish', results: 'success', followStep: 'message' },
        {
          steps: 'finish',
          results: 'error',
          followStep: 'message',
          params: { viewParams: '({ text: prevResultAddInfo.message })' },
        },
        { steps: 'every', results: 'every', followStep: 'first' },
      ],
    }),
  }));

  // Each question is a copy of the same step, so that "Back" leads from question to question.
  registerWorkflow('demoLightsWf', {
    steps: [
      { id: 'begin', type: 'functionStep', params: { resultAddInfo: 0 }, omitPush: true },
      {
        id: 'ask',
        type: 'viewStep',
        params: {
          template: 'demo/question',
          // The index starts at 0 in `begin` and is raised by `count`, so index 1 shows 'Do the
          // brake lights work?'.
          viewParams: (_viewmodel, _result, index) => ({ index, question: QUESTIONS[index] }),
        },
        cloneWithInitialResult: true,
      },
      {
        id: 'count',
        type: 'functionStep',
        params: {
          // With three questions, index 0 gives 1 < 3 and asks again, while index 2 gives 3 < 3,
          // which is false, and ends with 'in order'.
          func: (_viewmodel, _answer, index) => (index + 1 < QUESTIONS.length ? 'ask' : 'in order'),
          resultAddInfo: (_viewmodel, _answer, index) => index + 1,
        },
        omitPush: true,
      },
      { id: 'end', type: 'functionStep', params: {}, final: true },
    ],
    flow: [
      { steps: 'start', results: 'start', followStep: 'begin' },
      { steps: 'start', results: 'prev', followStep: 'end' },
      { steps: 'begin', results: 'every', followStep: 'ask' },
      { steps: 'ask', results: 'yes', followStep: 'count' },
      { steps: 'ask', results: 'no', followStep: 'end', params: { result: 'defect' } },
      { steps: 'ask', results: 'every', followStep: 'prev' },
      { steps: 'count', results: 'ask', followStep: 'ask' },
      { steps: 'count', results: 'every', followStep: 'end' },
    ],
  });

  registerWorkflow('demoRemarkWf', {
    // The text leaves this workflow as additional info of the step `end`, which is why
    // `keepRemark` reads `prevResultAddInfo` and not `prevResult`.
    extendViewmodel: () => ({ text: observable('') }),
    steps: [
      { id: 'enter', type: 'viewStep', params: { template: 'demo/remark' } },
      { id: 'end', type: 'functionStep', params: { resultAddInfo: ({ text }) => text() }, final: true },
    ],
    flow: [
      { steps: 'start', results: 'every', followStep: 'enter' },
      { steps: 'enter', results: 'every', followStep: 'end' },
    ],
  });
}
