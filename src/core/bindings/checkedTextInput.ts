import { type BindingHandler, isObservable, isWriteableObservable, observable, unwrap } from 'knockout';
import { InputProcessor } from '../../contracts/inputProcessor';
import { Container } from '../dependencyInjection';
import { joinThousands, readDecimal } from '../numbers';
import { follow } from './lifetime';
import { joinValidation, type Mark, showMark } from './validation';

interface Options {
  /** Receives what is typed. */
  data?: unknown;
  /** What the input is checked against; without one everything is valid. */
  dataDefinition?: string;
  /** Values for the bounds of the definition. */
  params?: object;
  /** The rules for scanned input count. */
  scannerInput?: boolean;
  /** The field may stay empty. */
  optional?: boolean;
  /** False makes every text invalid. */
  overwrite?: boolean;
  /** Is shown in place of the result. */
  overwriteRep?: Mark;
  /**
   * A text field takes what a meter shows, as people write it: "120.000", "120,000" and "120 000" are 120000. A 0 of the
   * view model is none.
   */
  number?: boolean;
  /** A field for numbers gives its text. */
  numericString?: boolean;
  /** The page can be left only while the text is valid. */
  validate?: boolean;
  /** The same, and the step data have the validity under this name. */
  validFlagName?: string;
}

type Input = HTMLInputElement | HTMLTextAreaElement;

/** All of them are read, so that whoever asks for the options follows each; only `data` has readers of its own. */
function readOptions(given: Record<string, unknown> = {}): Options {
  const options: Record<string, unknown> = {};
  for (const name of Object.keys(given)) options[name] = name === 'data' ? given.data : unwrap(given[name]);
  return options;
}

/** @param text null when the field for a number holds something else */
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

/** The value of the view model as text. */
function toText(value: unknown, input: Input, options: Options): string {
  const text = String(value ?? '');
  return holdsNumber(input, options) && Number.isNaN(Number(text)) ? '' : text;
}

function replaceText(input: Input, text: string): void {
  if (input.value === text) return;
  const { selectionStart } = input;
  input.value = text;
  // Whoever types in the middle of a text stays there.
  if (selectionStart !== null && document.activeElement === input)
    input.setSelectionRange(selectionStart, selectionStart);
}

function setAttribute(element: Element, name: string, value: string | undefined): void {
  if (value) element.setAttribute(name, value);
  else element.removeAttribute(name);
}

/** A text field that checks what is typed or scanned, writes it into the view model and shows whether it is valid. */
export const checkedTextInput: BindingHandler = {
  init(input: Input, valueAccessor, allBindings, _viewModel, context) {
    const getOptions = follow(input, () => readOptions(unwrap(valueAccessor())));
    const isValid = observable(true);
    /** The text of the field, and the one that the view model has for it: an invalid number is an empty text there. */
    let last = { text: '', modelText: '' };
    /** The options that decided about what was typed last, until the view model tells of it. */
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

    follow(input, () => {
      const options = getOptions();
      const modelText = toText(unwrap(options.data), input, options);
      // What was typed may have changed the options as well.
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
      // On iPhones the keys for "numeric" have no decimal sign.
      const getNumberKeys = () =>
        processor.checkKeyboardInput('1000,5', dataDefinition).valid ? 'decimal' : 'numeric';
      const inputMode = processor.getInputMode(dataDefinition) ?? (number ? getNumberKeys() : undefined);
      setAttribute(input, 'inputmode', inputMode);
    }
    for (const name of ['autocomplete', 'autocorrect', 'autocapitalize']) input.setAttribute(name, 'off');
    input.setAttribute('spellcheck', 'false');
  },
};
