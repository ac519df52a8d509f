import type { PackingEntry as PackingKind } from '../../masterData/mdPacking';

export const withoutZeros = (id = ''): string => id.replace(/^0+/, '');

/** Returns the kinds of packing that are reserved for these partners or for this kind of order. */
export const findKindsOf = (
  kinds: readonly PackingKind[],
  partnerIds: readonly string[],
  orderCode?: string | null,
): PackingKind[] =>
  kinds.filter(
    ({ dispatcherAddrIds, orderCodes }) =>
      partnerIds.some((id) => dispatcherAddrIds?.includes(id)) ||
      (!!orderCode && orderCodes?.includes(orderCode)),
  );
