import type { Observable } from 'knockout';
import type { CheckResult } from '../../masterData/inputProcessor';
import type { GroupageVm } from '../groupageVm';

/** What the exchange of packing uses of the module that it belongs to. */
export interface PackingParent {
  readonly groupage: GroupageVm;
  // biome-ignore lint/suspicious/noExplicitAny: the operations know what the settings of their modules hold
  readonly settings: Observable<any>;
  i18nTranslate(key: string): string;
  checkScannerInput(input: string, dataType: string, allowedTypes?: string[]): CheckResult;
}
