import { Container } from '../../../core/dependencyInjection';
import { MdSettings } from '../../../masterData/mdSettings';
import type { ProcessingOptions } from '../processingOptions';
import { changeElements, hostRefId, hostTaskId, type ReadValue } from './hostIds';

// The back-end gives each open processing an identifier. All requests that belong to the processing contain it.

export const ORDER_MANAGEMENT = 'OrderManagementProcessing';

/** Name under which the queue keeps the identifier of the order management, which has only one open processing. */
export const IDENTIFIER_KEY = 'uniqueIdentifier';
const PREFIX = `${IDENTIFIER_KEY}.`;

/**
 * Whether the queue keeps the identifier of a single tour's processing under this name. The identifier of the order
 * management has another name.
 */
export const isIdentifierKeyOfTour = (name: string): boolean => name.startsWith(PREFIX);

/** The ids of a tour on the device. */
export interface TourIds {
  taskRefId?: unknown;
  refId?: unknown;
}

/** @param refId the back-end's reference id of the tour */
export const identifierKey = (refId: unknown): string => PREFIX + refId;

export const identifierKeyOfTour = ({ taskRefId, refId }: TourIds, read: ReadValue): string =>
  identifierKey(hostRefId(taskRefId, refId, read));

export const findIdentifier = (tour: TourIds, read: ReadValue): unknown =>
  read(identifierKeyOfTour(tour, read));

interface StatusElement {
  TaskId?: string;
  _ProRefId?: string;
  _ProTaskRefId?: string;
}

/**
 * Returns the statuses with the back-end's ids of their tasks, and the identifier of the first open processing of their
 * tours.
 */
export function resolveHostIds<Lists extends object>(
  lists: Lists,
  read: ReadValue,
  find = findIdentifier,
): { lists: Lists; UniqueIdentifier: unknown } {
  let UniqueIdentifier: unknown;
  const named = changeElements(lists, ({ _ProRefId, _ProTaskRefId, TaskId, ...element }: StatusElement) => {
    UniqueIdentifier ??= find({ refId: _ProRefId, taskRefId: _ProTaskRefId }, read);
    return { ...element, ...(TaskId && { TaskId: hostTaskId(TaskId, read) }) };
  });
  return { lists: named, UniqueIdentifier };
}

/**
 * Returns the options with the interface to use. If the order management is switched on, it gets all requests except
 * those for a partner.
 */
export function chooseInterface(options?: ProcessingOptions | null): ProcessingOptions {
  const isInUse = Container.get(MdSettings).getSettings('core.groupage.useOrderManagementInterface');
  if (!isInUse || options?.interface === 'DirectHostInterface') return options ?? {};
  return { ...options, interface: ORDER_MANAGEMENT };
}
