import type { PackingEntry as PackingKind } from '../../masterData/mdPacking';

export const withoutZeros = (id = ''): string => id.replace(/^0+/, '');

/** The kinds of packing that only these partners have, or only this kind of order. */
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
