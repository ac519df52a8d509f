import type { CheckResult } from '../../masterData/inputProcessor';
import type { Task } from '../../model/data/groupage/tasks';
import { Job } from '../../model/data/task/job';
import { Unit } from '../../model/data/task/unit';
import type { GroupageVm } from '../groupageVm';

/** The codes of services that the load needs, such as cooling; the last one counts most. */
const serviceCodesOf = (task?: Task): string[] =>
  task?.target
    .getAdditionalTextElements('ADDITIONAL_SERVICE_CODE')
    .map(({ text }) => text)
    .reverse() ?? [];

/** Where in the vehicle the load is put. */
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

  /** The class that marks where a consignment or a package belongs. */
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
