import type { InputProcessor as Contract } from '../contracts/inputProcessor';
import { Service } from '../core/dependencyInjection';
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
} from './inputRules';
import { MdSettingsManager } from './mdSettingsManager';

export interface CheckResult {
  /** The data type that was found; empty when there is none. */
  dataType: string;
  filtered: string;
  valid: boolean;
  ruleType: string;
  output: Record<string, string>;
}

/** A data type with the rules that a check may use. */
const restrict = (reference: string, allowedTypes?: string[]): string =>
  allowedTypes?.length ? `${reference}:[${allowedTypes.join(',')}]` : reference;

/** Judges what drivers type and scan. */
@Service()
export class InputProcessor extends MdSettingsManager implements Contract {
  private definitions = new Map<string, InputDefinition>();

  /** The single steps of a check, for expressions of a configuration. */
  readonly doFilter = doFilter;
  readonly doValidate = doValidate;
  readonly checkModulo10 = checkModulo10;
  readonly checkDigitUPC = checkDigitUPC;

  setData(definitions: InputDefinition[]): void {
    const byName = new Map<string, InputDefinition>();
    for (const definition of definitions) {
      if (Array.isArray(definition?.type)) for (const name of definition.type) byName.set(name, definition);
      else
        this.errorHandler.notifyError(
          new Error(`Input definition without type: ${JSON.stringify(definition)}`),
        );
    }
    this.definitions = byName;
  }

  getDefintion(): Record<string, InputDefinition> {
    const result: Record<string, InputDefinition> = {};
    for (const [name, definition] of this.definitions) result[name] = definition;
    return result;
  }

  getAllDataTypes(): string[] {
    return [...this.definitions.keys()];
  }

  /**
   * Scanned input is never filtered, and a data type that nobody defined is invalid.
   *
   * @param checks take the place of the rules, for this check alone
   */
  checkScannerInput(
    input: string,
    reference: string,
    allowedTypes?: string[],
    checks?: CheckPart[],
  ): CheckResult {
    const { type, validateTypes } = evaluateDataTypeString(restrict(reference, allowedTypes));
    const definition = this.definitions.get(type);
    const rules = checks?.length ? checks.map((check) => ({ check })) : definition?.validateRules;
    const passed = definition && doValidate(rules ?? [], validateTypes, input, 'scan');
    return {
      dataType: passed ? type : '',
      filtered: input,
      valid: !!passed,
      ruleType: passed?.type ?? '',
      output: passed?.output ?? {},
    };
  }

  /**
   * Typed input of a data type that nobody defined is valid.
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
    const definition = this.definitions.get(type);
    if (!definition) return result;

    const values = (parameters ?? {}) as CheckParameters;
    let text = String(input);
    if (filter && definition.inputFilter) {
      text = doFilter(definition.inputFilter, text, values);
      result.filtered = text;
    }
    const passed = doValidate(definition.validateRules ?? [], validateTypes, text, 'keyboard', values);
    return {
      ...result,
      dataType: type,
      valid: !!passed,
      ruleType: passed?.type ?? '',
      output: passed?.output ?? {},
    };
  }

  /** @param found gets the bound that counts, as its `min` or `max` */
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
    return this.definitions.get(evaluateDataTypeString(reference).type)?.keyboardSelector;
  }

  getInputMode(reference: string): string | undefined {
    return this.definitions.get(evaluateDataTypeString(reference).type)?.inputMode;
  }

  protected update(): void {
    const definitions = this.mdSettings.getMasterData<InputDefinition[]>('dataDefinition', 'json');
    this.setData(Array.isArray(definitions) ? definitions : []);
  }
}
