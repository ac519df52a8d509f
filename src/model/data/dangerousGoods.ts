/*
 * Defines a record of plain values with empty defaults and a nested list of texts, which JSON data
 * fills with `DangerousText` records.
 */
import { JSONProperty } from '../../core/json';
import { cloned, copyOf } from './copy';
import { DangerousText } from './dangerousText';

/** One line of dangerous goods. */
export class DangerousGoods {
  unNumber = '';
  sequenceNo = 0;
  note = '';
  unitCnt = 0;
  weight = '';
  unitWeight = '';
  volume = '';
  unitVolume = '';
  packingDescription = '';
  packingShortDescription = '';
  points = 0;
  minorQuantityIndicator = '';
  environmentalRiskIndicator = '';
  class = '';
  classification = '';
  packingGroup = '';
  multiplier = 0;
  tunnelCode = '';
  transportCategory = '';
  substanceName = '';
  @JSONProperty([DangerousText]) dangerousText: DangerousText[] = [];

  clone(): this {
    // Without this rule, source and copy would share one list and its texts.
    return copyOf(this, { dangerousText: cloned });
  }
}
