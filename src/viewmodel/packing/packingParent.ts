import type { Observable } from 'knockout';
import type { CheckResult } from '../../masterData/inputProcessor';
import type { GroupageVm } from '../groupageVm';

/** The members of a module's view model that the exchange of packing uses. */
export interface PackingParent {
  readonly groupage: GroupageVm;
  // biome-ignore lint/suspicious/noExplicitAny: each operation knows the settings of its module
  readonly settings: Observable<any>;
  i18nTranslate(key: string): string;
  checkScannerInput(input: string, dataType: string, allowedTypes?: string[]): CheckResult;
}
