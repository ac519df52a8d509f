import type { CheckResult } from '../../masterData/inputProcessor';
import type { CheckPart } from '../../masterData/inputRules';
import type { BaseVm } from '../baseVm';

/** Scanned and typed input, held against the rules for its kind. */
export const inputChecks = {
  /** @param checks take the place of the rules */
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

  /** The same, without a trace in `checkedBarcode`. */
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

  /** Rules can name what the device is registered with. Scanned text is never evaluated, only filled in. */
  _fillOutput(result: CheckResult): CheckResult {
    if (result.valid) this.replaceAllStringsInObject(result.output);
    return result;
  },
} satisfies ThisType<BaseVm>;
