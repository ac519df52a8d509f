import { Container } from '../../../core/dependencyInjection';
import { MdSettings } from '../../../masterData/mdSettings';
import type { ProcessingOptions } from '../processingOptions';
import { changeElements, hostRefId, hostTaskId, type ReadValue } from './hostIds';

// The back-end holds pieces of work open for a device, and gives each an identifier, which all that belongs to it carries.

export const ORDER_MANAGEMENT = 'OrderManagementProcessing';

/** The queue keeps the identifier of the one piece of work of the order management under this name. */
export const IDENTIFIER = 'uniqueIdentifier';
const PREFIX = `${IDENTIFIER}.`;

/** Those of single tours; that of the order management is none of them. */
export const isNameOfIdentifier = (name: string): boolean => name.startsWith(PREFIX);

/** A tour by its ids on the device. */
export interface TourIds {
  taskRefId?: unknown;
  refId?: unknown;
}

/** @param refId the back-end's reference id of the tour */
export const identifierName = (refId: unknown): string => PREFIX + refId;

export const identifierNameOf = ({ taskRefId, refId }: TourIds, read: ReadValue): string =>
  identifierName(hostRefId(taskRefId, refId, read));

export const findIdentifier = (tour: TourIds, read: ReadValue): unknown => read(identifierNameOf(tour, read));

interface StatusElement {
  TaskId?: string;
  _ProRefId?: string;
  _ProTaskRefId?: string;
}

/** Statuses with the back-end's ids of their tasks. They belong to the first piece of work that one of their tours has. */
export function nameStatuses<Lists extends object>(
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

/** With the order management in use all goes through it, but what is for a partner. */
export function chooseInterface(options?: ProcessingOptions | null): ProcessingOptions {
  const isInUse = Container.get(MdSettings).getSettings('core.groupage.useOrderManagementInterface');
  if (!isInUse || options?.interface === 'DirectHostInterface') return options ?? {};
  return { ...options, interface: ORDER_MANAGEMENT };
}
