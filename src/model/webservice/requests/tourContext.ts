import type { MdSettings } from '../../../application/mdSettings';
import type { ComObject } from '../../data/comObject';
import type { GroupageSet } from '../../data/groupage/groupageSet';
import type { Task } from '../../data/groupage/tasks';
import type { Registration } from '../../data/registration';
import type { ReasonText } from './packing';
import type { RequestContext } from './requestContext';

/** What a piece of work has left to be sent. */
export interface UnsentProcessing {
  processingRefId: string;
  /** The back-end's id, once it has given one. */
  hostProcessingRefId?: string | null;
  /** Under which it was done. */
  registration?: Registration | null;
  /** Tasks with the status to be sent. A task with several statuses stands in several sets. */
  status: readonly GroupageSet[];
  /** The tasks that were made on the device. */
  tasks: GroupageSet;
}

/** Where goods are stored and taken from with a status. */
export interface TrackingAddressees {
  /** The levels for which it holds; a package is a "unit" here. */
  level?: readonly string[];
  storageComObj?: ComObject | null;
  removalComObj?: ComObject | null;
}

/** What requests about tours are made with besides the records. */
export interface TourContext extends RequestContext {
  mdSettings: Pick<MdSettings, 'getSettings'>;
  textOf: ReasonText;
  /** @param isOther another addressee takes the place of the registration */
  getTracking(task: Task, registration: Registration | ComObject, isOther?: boolean): TrackingAddressees;
}

/** Whether items are registered with every task that begins there. */
export const registersItems = ({ mdSettings }: TourContext, checkpoint: string): boolean =>
  !!mdSettings.getSettings<boolean | undefined>(`newOnlineTaskId.${checkpoint}.alwaysRegisterItem`);
