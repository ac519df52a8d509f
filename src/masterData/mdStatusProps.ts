import { OrderState } from '../model/data/orderState';
import type { StatusMaster } from '../model/data/status/taskStatus';

/** What the master data says about one status. */
export interface StatusProps extends StatusMaster {
  text: string;
  buttonCaption: string;
  buttonSubCaption: string;
  base: {
    /** From `OrderState.FINISHED` on the task counts as finished. */
    orderState: number | null;
    /** The counter of the parent that the status adds to. */
    followUpGroup: string;
  };
  server: { flags: Record<string, unknown> };
  /** How much it asks for each detail, and marks of its own such as "done". */
  flags: NonNullable<StatusMaster['flags']>;
  /** Expressions by the level of the tasks below that take the status over. */
  inheritance: Record<string, string>;
  /** The back-end offers it for every scanned package. */
  isDefaultStatus?: boolean;
  /** It comes from the back-end, for one partner's tour, and not from the configuration. */
  isForeignStatus?: boolean;
}

/** As it stands in the configuration: everything may be missing. */
export type StoredStatus = {
  [Name in keyof StatusProps]?: Name extends 'base'
    ? { orderState?: unknown; followUpGroup?: string }
    : Partial<StatusProps[Name]> | null;
};

function readOrderState(value: unknown): number | null {
  const state = typeof value === 'number' ? value : Number.parseInt(String(value), 10);
  return Number.isNaN(state) || state === -1 ? null : state;
}

/** A copy with all members: the stored one belongs to the settings. */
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
 * A status of the back-end: whoever chooses it is done with the task.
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
