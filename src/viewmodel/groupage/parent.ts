import type { CallParams } from '../../contracts/baseVm';
import type { DateTime } from '../../core/date';
import type { CheckResult } from '../../masterData/inputProcessor';
import type { GroupageSet } from '../../model/data/groupage/groupageSet';
import type { Image } from '../../model/data/image';
import type { Transaction } from '../../model/data/task/transaction';
import type { Subscriber } from '../base/subscriptions';
import type { ShownAppointment } from './appointmentTimes';
import type { Scan } from './registrationLabels';

/** What the tours of a module use of the view model that they belong to. They are its first child. */
export interface GroupageParent extends Subscriber {
  readonly module: { readonly description: string };
  readonly callParams: CallParams;
  /** Made after the tours, too: nothing of it is there yet while they are made. */
  readonly currentDateTime: () => DateTime;
  checkKeyboardInput(input: string, dataType: string, allowedTypes?: string[]): CheckResult;
  isEquivalent(a: unknown, b: unknown): boolean;
  i18nTranslate(key: string): string;
  /** In metres. */
  getPositionDistance(): number;
  getGpsTrackDistance(): number;
  checkScannerInput(input: string, dataType: string, allowedTypes?: string[]): CheckResult;
  readonly registration: { branch(): string };
  /** Only the workflows of tours have it. */
  getAppointmentObject?(stop: Transaction): ShownAppointment | null | undefined;
  generateIdFromTemplate(template: unknown, label?: string, scan?: Scan, secondScan?: Scan | null): string;
  _fillPlaceholders(template: string, label?: string | null): string;
  useOrderManagementProcessing(): boolean;
  readonly software: { launchApplicationByUri(uri: string, mimeType: string): unknown };
  readonly image: { markImages(image: Image): Promise<string> };
  /** A workflow may bring this: the data of the module was read anew. */
  onDataUpdate?(set: GroupageSet, previous: GroupageSet): unknown;
}
