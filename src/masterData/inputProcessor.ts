import type { InputProcessor as Contract } from '../contracts/inputProcessor';
import { reportSettingFault } from '../core/bindings/settingFaults';
import { Service } from '../core/dependencyInjection';
import { toPlainDigits } from '../core/numbers';
import {
  type CheckParameters,
  type CheckPart,
  checkDigitUPC,
  checkModulo10,
  checkNumericRange,
  doFilter,
  doValidate,
  evaluateDataTypeString,
  findBound,
  type InputDefinition,
  type NumericRange,
  type PassedRule,
} from './inputRules';
import { MdLargeData } from './mdLargeData';

export interface CheckResult {
  /** The data type. Empty if it is not defined, or if a scan does not pass its rules. */
  dataType: string;
  filtered: string;
  valid: boolean;
  ruleType: string;
  output: Record<string, string>;
}

/** Adds the allowed kinds of rules to the name of a data type, as in "unit:[dud,default]". */
const restrict = (reference: string, allowedTypes?: string[]): string =>
  allowedTypes?.length ? `${reference}:[${allowedTypes.join(',')}]` : reference;

/**
 * Applies input rules. Unusable rules are reported and ignored: otherwise, drivers could enter nothing or not leave the
 * page.
 */
function applyRules<Result>(type: string, apply: () => Result, withoutRules: Result): Result {
  try {
    return apply();
  } catch (error) {
    reportSettingFault(error, 'Unable to use the input rules.', `Data type: ${type}`);
    return withoutRules;
  }
}

/** Used instead of unusable rules. Accepts every text that is not empty. */
const passAny = (text: string): PassedRule | undefined => (text ? { type: '', output: {} } : undefined);

/** Checks the texts that drivers type or scan. */
@Service()
export class InputProcessor extends MdLargeData<Map<string, InputDefinition>> implements Contract {
  /** The single steps of a check, for expressions of a configuration. */
  readonly doFilter = doFilter;
  readonly doValidate = doValidate;
  readonly checkModulo10 = checkModulo10;
  readonly checkDigitUPC = checkDigitUPC;
  readonly evaluateDataTypeString = evaluateDataTypeString;

  setData(definitions: InputDefinition[]): void {
    this.setContent(this.toContent(definitions));
  }

  getDefintion(): Record<string, InputDefinition> {
    const result: Record<string, InputDefinition> = {};
    for (const [name, definition] of this.getContent()) result[name] = definition;
    return result;
  }

  getAllDataTypes(): string[] {
    return [...this.getContent().keys()];
  }

  /**
   * Checks a scanned text, without cleaning it. The text is invalid if the data type is not defined.
   *
   * @param checks replace the rules of the data type in this call
   */
  checkScannerInput(
    input: string,
    reference: string,
    allowedTypes?: string[],
    checks?: CheckPart[],
  ): CheckResult {
    const { type, validateTypes } = evaluateDataTypeString(restrict(reference, allowedTypes));
    const definition = this.getContent().get(type);
    const rules = checks?.length ? checks.map((check) => ({ check })) : definition?.validateRules;
    const validate = () => doValidate(rules ?? [], validateTypes, input, 'scan');
    const passed = definition && applyRules(type, validate, passAny(input));
    return {
      dataType: passed ? type : '',
      filtered: input,
      valid: !!passed,
      ruleType: passed?.type ?? '',
      output: passed?.output ?? {},
    };
  }

  /**
   * Checks a typed text. The text is valid if the data type is not defined.
   *
   * @param parameters values for the bounds that the definition names
   * @param filter cleans the text before it is checked
   */
  checkKeyboardInput(
    input: string | number,
    reference?: string,
    parameters?: object | null,
    filter = false,
    allowedTypes?: string[],
  ): CheckResult {
    const result: CheckResult = {
      dataType: '',
      filtered: input as string,
      valid: true,
      ruleType: '',
      output: {},
    };
    if (!reference) return result;
    const { type, validateTypes } = evaluateDataTypeString(restrict(reference, allowedTypes));
    const definition = this.getContent().get(type);
    if (!definition) return result;

    const values = (parameters ?? {}) as CheckParameters;
    let text = String(input);
    if (filter && definition.inputFilter) {
      const { inputFilter } = definition;
      const plain = toPlainDigits(text);
      text = applyRules(type, () => doFilter(inputFilter, plain, values), plain);
      result.filtered = text;
    }
    const validate = () =>
      doValidate(definition.validateRules ?? [], validateTypes, text, 'keyboard', values);
    const passed = applyRules(type, validate, passAny(text));
    return {
      ...result,
      dataType: type,
      valid: !!passed,
      ruleType: passed?.type ?? '',
      output: passed?.output ?? {},
    };
  }

  /** @param found gets the limit that was applied, as its member `min` or `max` */
  checkNumericRange(
    range: NumericRange,
    side: 'min' | 'max',
    parameters: CheckParameters | undefined,
    value: string | number,
    found?: NumericRange,
  ): boolean {
    const bound = findBound(range, side, parameters);
    if (found && bound !== undefined) found[side] = bound;
    return checkNumericRange(range, side, String(value), parameters);
  }

  minValidation(
    range: NumericRange,
    parameters: CheckParameters | undefined,
    value: string | number,
    found?: NumericRange,
  ): boolean {
    return this.checkNumericRange(range, 'min', parameters, value, found);
  }

  maxValidation(
    range: NumericRange,
    parameters: CheckParameters | undefined,
    value: string | number,
    found?: NumericRange,
  ): boolean {
    return this.checkNumericRange(range, 'max', parameters, value, found);
  }

  getKeyboardSelector(reference: string): string | undefined {
    return this.getContent().get(evaluateDataTypeString(reference).type)?.keyboardSelector;
  }

  getInputMode(reference: string): string | undefined {
    return this.getContent().get(evaluateDataTypeString(reference).type)?.inputMode;
  }

  protected getType(): string {
    return 'dataDefinition';
  }

  protected toContent(stored: unknown[]): Map<string, InputDefinition> {
    const byName = new Map<string, InputDefinition>();
    for (const definition of stored as InputDefinition[]) {
      if (Array.isArray(definition?.type)) for (const name of definition.type) byName.set(name, definition);
      else
        this.errorHandler.notifyError(
          new Error(`Input definition without type: ${JSON.stringify(definition)}`),
        );
    }
    return byName;
  }
}
