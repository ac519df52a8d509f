import { type BindingHandler, isObservable, isWriteableObservable, observable, unwrap } from 'knockout';
import { InputProcessor } from '../../contracts/inputProcessor';
import { Container } from '../dependencyInjection';
import { joinThousands, readDecimal } from '../numbers';
import { computedUntilRemoved } from './lifetime';
import { joinValidation, type Mark, showMark } from './validation';

interface Options {
  /** The member of the view model that gets the typed text or number. */
  data?: unknown;
  /** The input definition by which the text is checked. Without it, there is no check. */
  dataDefinition?: string;
  /** Values by name, for bounds such as `{ max: { param: 'limit' } }` in the definition. */
  params?: object;
  /** Applies the rules for scanned input. */
  scannerInput?: boolean;
  /** The field may stay empty. */
  optional?: boolean;
  /** False makes every text invalid. */
  overwrite?: boolean;
  /** The mark that the field shows, whatever the result of the check is. */
  overwriteRep?: Mark;
  /**
   * A text field for the reading of a meter, which may be typed with thousands separators: "120.000", "120,000" and
   * "120 000" are 120000. If the view model has a 0, the field is empty.
   */
  number?: boolean;
  /** The view model gets the text of a number field instead of a number. */
  numericString?: boolean;
  /** The page counts as valid only while the text is valid. */
  validate?: boolean;
  /** Like `validate`. The step data also contain the validity under this name. */
  validFlagName?: string;
}

type Input = HTMLInputElement | HTMLTextAreaElement;

/**
 * Returns the current values of the options, except `data`, which may stay an observable. All of them are read, so that
 * a computed value that calls this function depends on each.
 */
function readOptions(given: Record<string, unknown> = {}): Options {
  const options: Record<string, unknown> = {};
  for (const name of Object.keys(given)) options[name] = name === 'data' ? given.data : unwrap(given[name]);
  return options;
}

/** @param text null if a number field contains something other than a number */
function check(text: string | null, options: Options, filter: boolean) {
  const { dataDefinition, params, scannerInput, optional, overwrite, overwriteRep } = options;
  const processor = Container.get(InputProcessor);
  let { valid, filtered } = { valid: text !== null, filtered: text ?? '' };
  if (dataDefinition && text !== null) {
    ({ valid, filtered } = scannerInput
      ? processor.checkScannerInput(text, dataDefinition)
      : processor.checkKeyboardInput(text, dataDefinition, params, filter));
  }
  const isLeftEmpty = !!optional && text !== null && filtered === '';
  const isValid = overwrite !== false && (valid || isLeftEmpty);
  let mark: Mark = isValid ? 'ok' : 'notOk';
  if (overwrite !== false && (!dataDefinition || isLeftEmpty)) mark = 'noCheck';
  return { filtered, isValid, mark: overwriteRep || mark };
}

const holdsNumber = (input: Input, { number }: Options): boolean => !!number || input.type === 'number';

function readTyped(input: Input, { number }: Options): string | null {
  if (input.validity.badInput) return null;
  return number ? joinThousands(input.value) : input.value;
}

/** Returns the value of the view model as text. In a number field, it is empty if the value is no number. */
function toText(value: unknown, input: Input, options: Options): string {
  const text = String(value ?? '');
  return holdsNumber(input, options) && Number.isNaN(Number(text)) ? '' : text;
}

function replaceText(input: Input, text: string): void {
  if (input.value === text) return;
  const { selectionStart } = input;
  input.value = text;
  // The cursor stays where it was, because the driver may be typing in the middle of the text.
  if (selectionStart !== null && document.activeElement === input)
    input.setSelectionRange(selectionStart, selectionStart);
}

function setAttribute(element: Element, name: string, value: string | undefined): void {
  if (value) element.setAttribute(name, value);
  else element.removeAttribute(name);
}

/** Checks the typed or scanned text of a field, writes it into the view model and shows whether it is valid. */
export const checkedTextInput: BindingHandler = {
  init(input: Input, valueAccessor, allBindings, _viewModel, context) {
    const getOptions = computedUntilRemoved(input, () => readOptions(unwrap(valueAccessor())));
    const isValid = observable(true);
    /**
     * The text of the field, and the text of the view model's value. They can differ: for an invalid number, the view
     * model gets an empty text.
     */
    let last = { text: '', modelText: '' };
    /** The options with which the last typed text was checked, until the view model notifies of the new value. */
    let awaited: Options | undefined;

    const write = (value: unknown, options: Options): void => {
      const { data } = options;
      const before = unwrap(data);
      awaited = options;
      if (isWriteableObservable(data)) data(value);
      else if (!isObservable(data)) allBindings.get('_ko_property_writers')?.textInput?.(value);
      if (unwrap(data) === before) awaited = undefined;
    };

    const onInput = (): void => {
      const options = getOptions();
      const { filtered: text, mark, ...result } = check(readTyped(input, options), options, true);
      isValid(result.isValid);
      if (text !== input.value) setTimeout(() => replaceText(input, last.text));
      if (text !== last.text) {
        let value: string | number = text;
        if (holdsNumber(input, options) && !options.numericString)
          value = result.isValid && text ? readDecimal(text) : '';
        last = { text, modelText: toText(value, input, options) };
        write(value, options);
      }
      showMark(input, mark);
    };
    input.addEventListener('input', onInput);
    input.addEventListener('change', onInput);

    computedUntilRemoved(input, () => {
      const options = getOptions();
      const modelText = toText(unwrap(options.data), input, options);
      // If the typed text has changed the options, it has to be checked again.
      const isKnown = options === awaited && modelText === last.modelText;
      awaited = undefined;
      if (isKnown) return;
      if (modelText !== last.modelText) {
        const hidesZero = options.number || (options.optional && holdsNumber(input, options));
        last = { text: hidesZero && modelText === '0' ? '' : modelText, modelText };
      }
      const { mark, ...result } = check(last.text, options, false);
      isValid(result.isValid);
      if (input.value !== last.text) input.value = last.text;
      showMark(input, mark);
    });

    const { dataDefinition, validate, validFlagName, number } = getOptions();
    if (validate || validFlagName) joinValidation(input, context, isValid, validFlagName);
    if (dataDefinition) {
      const processor = Container.get(InputProcessor);
      setAttribute(input, 'data-mox-keyboard-selector', processor.getKeyboardSelector(dataDefinition));
      // On iPhones, the keyboard for "numeric" has no decimal sign.
      const getNumberKeys = () =>
        processor.checkKeyboardInput('1000,5', dataDefinition).valid ? 'decimal' : 'numeric';
      const inputMode = processor.getInputMode(dataDefinition) ?? (number ? getNumberKeys() : undefined);
      setAttribute(input, 'inputmode', inputMode);
    }
    for (const name of ['autocomplete', 'autocorrect', 'autocapitalize']) input.setAttribute(name, 'off');
    input.setAttribute('spellcheck', 'false');
  },
};
