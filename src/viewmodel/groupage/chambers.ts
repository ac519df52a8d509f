import type { CheckResult } from '../../masterData/inputProcessor';
import type { Task } from '../../model/data/groupage/taskTypes';
import { Job } from '../../model/data/task/job';
import { Unit } from '../../model/data/task/unit';
import type { GroupageVm } from '../groupageVm';

/**
 * Returns the codes of services that the load needs, such as cooling. The last one of the list comes first, because it
 * has priority.
 */
const serviceCodesOf = (task?: Task): string[] =>
  task?.target
    .getAdditionalTextElements('ADDITIONAL_SERVICE_CODE')
    .map(({ text }) => text)
    .reverse() ?? [];

/** The chamber of the vehicle in which the load is put. */
export const chambers = {
  checkScanChamber(
    barcode: string,
    dataType: string,
    allowedTypes: string[],
    _ignored?: unknown,
    isOn?: boolean,
  ): boolean {
    if (!isOn) return false;
    return this._keepScannedChamber(
      this.baseVm.checkScannerInput(barcode, dataType, allowedTypes),
      allowedTypes,
    );
  },

  chamberTextChanged(text: string, dataType: string, allowedTypes: string[]): void {
    this._keepScannedChamber(this.baseVm.checkKeyboardInput(text, dataType, allowedTypes), allowedTypes);
  },

  _keepScannedChamber({ valid, output }: CheckResult, allowedTypes: string[]): boolean {
    this.allowedChamberBarcodeTypes(allowedTypes);
    if (!valid || !output.id) return false;
    this.chamber(output.id);
    return true;
  },

  /** Returns the CSS class that marks the chamber of a consignment or a package in lists. */
  getChamberSignForList(item: Task, checkpoint: string): string {
    const unit = Unit.isUnit(item) ? item : undefined;
    const job = Job.isJob(item) ? item : unit?.job()[0];
    const types = [
      unit?.currentStatus.chamberType,
      job?.currentStatus.chamberType,
      ...serviceCodesOf(job),
      ...serviceCodesOf(unit),
    ];
    for (const type of types) {
      const stylesheet = type && this.mdChamber.getChamberByType(type, checkpoint)?.stylesheet;
      if (stylesheet) return stylesheet;
    }
    return '';
  },
} satisfies ThisType<GroupageVm>;
