import { OrderState } from '../model/data/orderState';
import type { StatusMaster } from '../model/data/status/taskStatus';

/** The properties of a status in the master data. */
export interface StatusProps extends StatusMaster {
  text: string;
  buttonCaption: string;
  buttonSubCaption: string;
  base: {
    /** The order state of a task with this status. From `OrderState.FINISHED` on, the task is finished. */
    orderState: number | null;
    /** The group in which the follow-up rules of the parent count a task with this status. */
    followUpGroup: string;
  };
  server: { flags: Record<string, unknown> };
  /** How strictly the status demands each detail, such as a signature. Also contains marks, such as "done". */
  flags: NonNullable<StatusMaster['flags']>;
  /** Expressions for the statuses of the tasks below, by their level. */
  inheritance: Record<string, string>;
  /** Whether this is the back-end's default status for scanned tasks. */
  isDefaultStatus?: boolean;
  /** Whether the status comes from the back-end, for the tour of a partner, and not from the configuration. */
  isForeignStatus?: boolean;
}

/** A status in the configuration. All members may be missing. */
export type StoredStatus = {
  [Name in keyof StatusProps]?: Name extends 'base'
    ? { orderState?: unknown; followUpGroup?: string }
    : Partial<StatusProps[Name]> | null;
};

function readOrderState(value: unknown): number | null {
  const state = typeof value === 'number' ? value : Number.parseInt(String(value), 10);
  return Number.isNaN(state) || state === -1 ? null : state;
}

/** Returns a copy with all members. The stored status belongs to the settings and must not be changed. */
export function completeStatus(stored?: StoredStatus | null): StatusProps {
  const { text, buttonCaption, buttonSubCaption, base, server, flags, inheritance, ...others } = stored ?? {};
  return {
    ...(others as Partial<StatusProps>),
    text: text ?? '',
    buttonCaption: buttonCaption ?? '',
    buttonSubCaption: buttonSubCaption ?? '',
    base: {
      ...base,
      orderState: readOrderState(base?.orderState),
      followUpGroup: base?.followUpGroup ?? '',
    },
    server: { ...server, flags: server?.flags ?? {} },
    flags: flags ?? {},
    inheritance: (inheritance as StatusProps['inheritance']) ?? {},
  };
}

/**
 * Completes a status from the back-end. If the status has no order state, it finishes the task.
 *
 * @param imageRule replaces the rule by which photos are taken
 */
export function completeForeignStatus(
  stored: StoredStatus | null,
  isDefault: boolean,
  imageRule?: string,
): StatusProps {
  const status = completeStatus(stored);
  const { image } = status.flags;
  const hasRule = typeof image === 'object' && image?.rule;
  return {
    ...status,
    base: { ...status.base, orderState: status.base.orderState || OrderState.FINISHED, followUpGroup: 'OK' },
    flags: hasRule && imageRule ? { ...status.flags, image: { ...image, rule: imageRule } } : status.flags,
    isForeignStatus: true,
    ...(isDefault && { isDefaultStatus: true }),
  };
}
