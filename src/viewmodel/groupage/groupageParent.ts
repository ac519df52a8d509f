import type { CallParams } from '../../contracts/baseVm';
import type { DateTime } from '../../core/date';
import type { CheckResult } from '../../masterData/inputProcessor';
import type { GroupageSet } from '../../model/data/groupage/groupageSet';
import type { Image } from '../../model/data/image';
import type { Transaction } from '../../model/data/task/transaction';
import type { Subscriber } from '../base/subscriptions';
import type { ShownAppointment } from './appointmentTimes';
import type { Scan } from './newItemLabels';

/** The members of a module's view model that `GroupageVm` uses. */
export interface GroupageParent extends Subscriber {
  readonly module: { readonly description: string };
  readonly callParams: CallParams;
  /** May be created after `GroupageVm`, whose constructor must not use it. */
  readonly currentDateTime: () => DateTime;
  checkKeyboardInput(input: string, dataType: string, allowedTypes?: string[]): CheckResult;
  isEquivalent(a: unknown, b: unknown): boolean;
  i18nTranslate(key: string): string;
  /** Returns the driven distance in metres, measured by positions. */
  getPositionDistance(): number;
  getGpsTrackDistance(): number;
  checkScannerInput(input: string, dataType: string, allowedTypes?: string[]): CheckResult;
  readonly registration: { branch(): string };
  /** Returns the appointment of a stop. Only workflows of tours have this function. */
  getAppointmentObject?(stop: Transaction): ShownAppointment | null | undefined;
  generateIdFromTemplate(template: unknown, label?: string, scan?: Scan, secondScan?: Scan | null): string;
  _fillPlaceholders(template: string, label?: string | null): string;
  useOrderManagementProcessing(): boolean;
  readonly software: { launchApplicationByUri(uri: string, mimeType: string): unknown };
  readonly image: { markImages(image: Image): Promise<string> };
  /** Called after the data of the module were read again. Workflows may define it. */
  onDataUpdate?(set: GroupageSet, previous: GroupageSet): unknown;
}
