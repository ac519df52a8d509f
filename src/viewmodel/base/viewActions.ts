import type { BaseVm as Contract } from '../../contracts/baseVm';
import { CodeBinder } from '../../core/codeBinder';
import { Container } from '../../core/dependencyInjection';
import type { ViewAction } from '../../core/workflowDefinition';
import { ReportingLevel } from '../../device/reporting';
import type { BaseVm } from '../baseVm';

/** An action that a template gives to a button. */
export interface ActionCall {
  type: string;
  attributes?: Record<string, unknown> | null;
}

// biome-ignore lint/suspicious/noExplicitAny: each action knows its attributes
type Execute = (viewModel: BaseVm, attributes: Record<string, any>) => unknown;

const action = (icon: string, execute: Execute, attributes: ViewAction['attributes'] = {}): ViewAction => ({
  icon,
  attributes,
  execute(this: Contract, values) {
    return execute(this as BaseVm, values);
  },
});

const stepWith =
  (result: string): Execute =>
  (viewModel) =>
    viewModel.step(result);

const pair: ViewAction['attributes'] = {
  keyValuePairTarget: { type: 'keyValuePairTarget', value: '' },
  keyValuePairKey: { type: 'string', value: '' },
};
const timerName: ViewAction['attributes'] = { timerName: { type: 'string', value: '' } };

const writePair =
  (type: string): Execute =>
  (viewModel, { keyValuePairTarget, keyValuePairKey, content }) =>
    viewModel.getKeyValuePairObservable(keyValuePairTarget, keyValuePairKey, type)(content);

/** The actions that every module has. Its workflow may add others. */
export const basicViewActions: Record<string, ViewAction> = {
  workflowNext: action('@mox_icons/icons_forward', stepWith('next')),
  workflowPrev: action('@mox_icons/icons_back', stepWith('prev')),
  workflowAbort: action('@mox_icons/icons_cancel', stepWith('abort')),
  kvpSetText: action('@mat/edit', writePair('text'), { ...pair, content: { type: 'string', value: '' } }),
  kvpSetDecimal: action('@mat/edit', writePair('decimal'), {
    ...pair,
    content: { type: 'number', value: 0 },
  }),
  kvpStartTimer: action(
    '@mat/timer_off',
    (viewModel, { keyValuePairTarget, keyValuePairKey, timerName }) =>
      viewModel.startTimer(
        timerName,
        viewModel.getKeyValuePairObservable(keyValuePairTarget, keyValuePairKey, 'duration'),
      ),
    { ...pair, ...timerName },
  ),
  kvpStopTimer: action('@mat/timer', (viewModel, { timerName }) => viewModel.stopTimer(timerName), timerName),
  kvpDelete: action(
    '@mat/delete',
    (viewModel, { keyValuePairTarget: target, keyValuePairKey: key }) =>
      viewModel.deleteKeyValuePairs([{ target, key }]),
    pair,
  ),
  executeScript: action(
    '@mat/code',
    (viewModel, { script }) =>
      Container.get(CodeBinder).createBinding(
        script,
        null,
        null,
        ['$root', 'self'],
        false,
      )(viewModel, viewModel),
    { script: { type: 'expression', value: '' } },
  ),
};

export const viewActions = {
  /** Executes actions one after the other. If one fails, the error is reported and the next one follows. */
  async executeViewActions(calls: readonly ActionCall[]): Promise<void> {
    for (const { type, attributes } of calls) {
      const definition = this.module.viewActions?.[type] ?? this.basicViewActions[type];
      if (!definition) {
        const source = ['application', 'viewmodel/baseVm', 'executeViewActions'] as const;
        this.reporting.report(ReportingLevel.CRITICAL, ...source, `Unknown view action type: ${type}`);
        continue;
      }
      const values: Record<string, unknown> = {};
      for (const [name, { value }] of Object.entries(definition.attributes))
        values[name] = attributes?.[name] ?? value;
      try {
        await definition.execute.call(this, values);
      } catch (error) {
        this.errorHandler.notifyError(error as Error);
      }
    }
  },
} satisfies ThisType<BaseVm>;
