import { md5 } from 'js-md5';
import { isObservable, unwrap } from 'knockout';
import { getObjectValue } from '../../core/objectPath';
import type { ViewStepData } from '../../core/viewStepData';
import type { BaseVm } from '../baseVm';

const STEP = 'data-mox-step';

/**
 * Returns the id of the step whose page shows the element. The id is copied to the element, so that it is found faster
 * the next time.
 */
function findStepId(element: Element): string | null {
  const stepId = element.closest(`[${STEP}]`)?.getAttribute(STEP) ?? null;
  if (stepId !== null) element.setAttribute(STEP, stepId);
  return stepId;
}

const read = (value: unknown): unknown =>
  typeof value === 'function' && !isObservable(value) ? value() : unwrap(value);

/** The data of steps, for the pages that they show. */
export const viewSteps = {
  getViewStepData(element: Element): Partial<ViewStepData> {
    const stepId = findStepId(element);
    if (!stepId) return {};
    this.stepData[stepId] ??= {} as ViewStepData;
    return this.stepData[stepId];
  },

  /** Returns a parameter of the step, or the default. Functions are called, and observables read. */
  getViewStepParam(element: Element, name: string, defaultValue?: unknown): unknown {
    const { stepParams } = this.getViewStepData(element);
    return read(stepParams && name in stepParams ? stepParams[name] : defaultValue);
  },

  viewAllowNext(element: Element): unknown {
    return this._allowNext(findStepId(element));
  },

  _allowNext(stepId?: string | null): unknown {
    const allowNext = stepId && this.stepData[stepId]?.allowNext;
    return allowNext ? allowNext() : true;
  },

  /** Returns the settings of the page. */
  // biome-ignore lint/suspicious/noExplicitAny: the page knows what its settings hold
  viewGetSettings(element: Element): any {
    const { settingsName } = this.getViewStepData(element);
    return settingsName ? getObjectValue(this.settings(), settingsName) : null;
  },

  viewGetSettingsPath(element: Element): string {
    return this.getSettingsPath(findStepId(element));
  },

  getSettingsPath(stepId?: string | null): string {
    const settingsName = stepId && this.stepData[stepId]?.settingsName;
    return [this._settingsName, settingsName].filter(Boolean).join('.');
  },

  /** Returns five characters by which the support finds the settings of a page. */
  viewGetSettingsHash(element: Element): string {
    return md5(this.viewGetSettingsPath(element).replace(/\./g, '/')).slice(0, 5).toUpperCase();
  },

  /** Turns the path of a menu, such as "vehicleCheck/menu", into a path within the settings of the module. */
  getMenuSettings(path: string): string {
    if (!path || !this._settingsName) return path;
    const dotted = path.replace(/\//g, '.');
    const prefix = `${this._settingsName}.`;
    return dotted.startsWith(prefix) ? dotted.slice(prefix.length) : dotted;
  },
} satisfies ThisType<BaseVm>;
