/** Pages for tests of bindings, in Node and in a browser. */
import { applyBindings, observable, removeNode, tasks } from 'knockout';
import { InputProcessor } from '../../../contracts/inputProcessor';
import { Interactor } from '../../../contracts/interactor';
import { LanguageModule } from '../../../contracts/languageModule';
import { Container } from '../../dependencyInjection';
import { localize } from '../../localize';
import { escapeText } from '../../markup';
import { startViewBinding } from '../../viewBinding';
import { parseMarkup } from '../../viewMarkup';
import { ViewStepData } from '../../viewStepData';

export { observable };

startViewBinding();

export const texts: Record<string, string> = {};

function translate(key: string, values: Record<string, unknown> = {}): string {
  const text = texts[key] ?? key;
  return text.replace(/__(\w+?)__/g, (_, name) => escapeText(String(values[name])));
}

Container.provide<LanguageModule>(LanguageModule, () => ({
  get: () => 'en',
  getUserLang: () => 'en',
  translate,
  addListener: () => undefined,
  removeListener: () => undefined,
  addUserListener: () => undefined,
  translateDOMElement: (elements) => localize(elements, translate),
}));

Container.provide<Interactor>(Interactor, () => ({ interact: (callback) => callback() }));

/** "plate": two to eight capital letters and digits; "km": 100 to 999 999; "hours" can have a decimal. */
const patterns: Record<string, RegExp> = {
  plate: /^[A-Z\d]{2,8}$/,
  km: /^[1-9]\d{2,5}$/,
  hours: /^\d+([.,]\d)?$/,
};

export const checks: string[] = [];

Container.provide<InputProcessor>(InputProcessor, () => ({
  checkKeyboardInput(text, definition = '', _params, filter) {
    checks.push(text);
    const filtered = filter ? text.toUpperCase().replace(/-/g, '') : text;
    return { filtered, valid: patterns[definition].test(filtered) };
  },
  checkScannerInput: (text, definition) => ({ filtered: text, valid: patterns[definition].test(text) }),
  getKeyboardSelector: (definition) => `${definition}Keys`,
  getInputMode: (definition) => (definition === 'plate' ? 'text' : undefined),
}));

let shown: HTMLElement | undefined;

/** Removes the last page, and binds a new one to a view model with these members. */
export function showPage<Members extends object>(markup: string, members?: Members) {
  if (shown) removeNode(shown);
  const page = document.createElement('div');
  shown = page;
  page.className = 'mox-page';
  // The styles show only active pages, and lay these out with a header and a footer.
  page.style.display = 'block';
  page.append(...parseMarkup(markup));
  document.body.appendChild(page);
  const stepData = new ViewStepData();
  const results: unknown[][] = [];
  const viewmodel = {
    settings: observable<object>({}),
    getViewStepData: () => stepData,
    step: (...result: unknown[]) => results.push(result),
    ...(members as Members),
  };
  applyBindings(viewmodel, page);
  const find = <T extends Element = HTMLElement>(selector: string) => page.querySelector(selector) as T;
  return { page, stepData, results, viewmodel, find };
}

/** Updates the page after a change of the view model. Otherwise, that happens at the end of the script task. */
export const update = (): void => tasks.runEarly();

export function press(element: Element, keyCode: number): KeyboardEvent {
  const event = new KeyboardEvent('keydown', { keyCode, bubbles: true, cancelable: true });
  element.dispatchEvent(event);
  return event;
}

export function type(input: HTMLInputElement, text: string): void {
  input.value = text;
  input.dispatchEvent(new Event('input', { bubbles: true }));
  update();
}
