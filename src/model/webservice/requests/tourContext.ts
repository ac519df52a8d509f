import type { MdSettings } from '../../../masterData/mdSettings';
import type { ComObject } from '../../data/comObject';
import type { Task } from '../../data/groupage/tasks';
import type { Registration } from '../../data/registration';
import type { UnsentProcessing } from '../../repository/unsentProcessings';
import type { ReasonText } from './packing';
import type { RequestContext } from './requestContext';

/** What is read of a piece of work that is to be sent. Some is made on the spot and stands in no database. */
export type ProcessingToSend = Pick<UnsentProcessing, 'processingRefId' | 'status' | 'tasks'> &
  Partial<Pick<UnsentProcessing, 'hostProcessingRefId' | 'registration'>>;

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
