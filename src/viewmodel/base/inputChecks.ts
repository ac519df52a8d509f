import type { CheckResult } from '../../masterData/inputProcessor';
import type { CheckPart } from '../../masterData/inputRules';
import type { BaseVm } from '../baseVm';

/** Checks scanned and typed texts by the rules for their data type. */
export const inputChecks = {
  /** @param checks rules that replace those for the data type */
  checkScannerInput(
    input: string,
    dataType: string,
    validateTypes?: string[],
    checks?: CheckPart[],
  ): CheckResult {
    const result = this.inputProcessor.checkScannerInput(input, dataType, validateTypes, checks);
    return this._keepCheck(this._fillOutput(result));
  },

  checkKeyboardInput(input: string, dataType: string, validateTypes?: string[]): CheckResult {
    return this._keepCheck(this.getBarcodeFromInput(input, dataType, validateTypes));
  },

  /** Checks a typed text like `checkKeyboardInput`, but leaves `checkedBarcode` unchanged. */
  getBarcodeFromInput(input: string, dataType: string, validateTypes?: string[]): CheckResult {
    const result = this.inputProcessor.checkKeyboardInput(input, dataType, null, false, validateTypes);
    return this._fillOutput(result);
  },

  getAvailableDataTypes(): string[] {
    return this.inputProcessor.getAllDataTypes();
  },

  _keepCheck(result: CheckResult): CheckResult {
    this.checkedBarcode(result);
    return result;
  },

  /**
   * Fills the placeholders in a valid result, because rules may add some, such as "$DEVICEID$". Scanned text is never
   * evaluated as an expression.
   */
  _fillOutput(result: CheckResult): CheckResult {
    if (result.valid) this.replaceAllStringsInObject(result.output);
    return result;
  },
} satisfies ThisType<BaseVm>;
