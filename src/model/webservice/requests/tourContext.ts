import type { MdSettings } from '../../../masterData/mdSettings';
import type { ComObject } from '../../data/comObject';
import type { Task } from '../../data/groupage/taskTypes';
import type { Registration } from '../../data/registrationRecord';
import type { UnsentProcessing } from '../../repository/unsentProcessings';
import type { ReasonText } from './hostPackings';
import type { RequestContext } from './requestContext';

/** The parts of a processing that are sent. Some processings are made only for a request and are never stored. */
export type ProcessingToSend = Pick<UnsentProcessing, 'processingRefId' | 'status' | 'tasks'> &
  Partial<Pick<UnsentProcessing, 'hostProcessingRefId' | 'registration'>>;

/** The addressee at which goods are stored after a status, and the addressee from which they were removed. */
export interface TrackingAddressees {
  /** The levels to which this applies. A package is called "unit" here. */
  level?: readonly string[];
  storageComObj?: ComObject | null;
  removalComObj?: ComObject | null;
}

/** Data that requests about tours need besides the records. */
export interface TourContext extends RequestContext {
  mdSettings: Pick<MdSettings, 'getSettings'>;
  textOf: ReasonText;
  /** @param isOther whether `registration` is a single addressee, not a whole registration */
  getTracking(task: Task, registration: Registration | ComObject, isOther?: boolean): TrackingAddressees;
}

/** Whether items are registered with every task at the checkpoint. */
export const registersItems = ({ mdSettings }: TourContext, checkpoint: string): boolean =>
  !!mdSettings.getSettings<boolean | undefined>(`newOnlineTaskId.${checkpoint}.alwaysRegisterItem`);
