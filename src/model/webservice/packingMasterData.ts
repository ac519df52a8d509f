/**
 * Turns the back-end's packings into objects in which missing values have defaults, so that
 * readers need no checks for them. readPackings maps the packings in the order received and then
 * appends the reasons and statuses as entries of another shape, so a reader of the list has to
 * tell the shapes apart.
 */
interface HostPacking {
  No?: string;
  Text?: string;
  SortId?: number;
  ExternalId?: string;
  Exchange?: boolean;
  UseInRetoure?: boolean;
  UseInPickupEmpties?: boolean;
  UseInPackingExchange?: boolean;
  UseAsUnitType?: boolean;
  DispatcherAddrIds?: string[];
  Lists?: unknown[];
  Branch?: string;
  /** A picture in base64. */
  Icon?: string;
  OrderCodes?: unknown[];
  ValueOfPacking?: number;
  ValueOfPackingCurrency?: string;
  MaxQuantityOfPacking?: number;
}

export interface HostPackings {
  Packings?: HostPacking[];
  DifferenceReasons?: { No: string; SortId: number }[];
  StatusList?: { Value: string }[];
}

/**
 * Null, a missing member and an empty text all end as the same default. Without an icon the text
 * stays empty, because a bare data URL prefix would look like a picture.
 */
const readPacking = (host: HostPacking) => ({
  id: host.No || '',
  text: host.Text || '',
  sortId: host.SortId || 0,
  externalId: host.ExternalId || '',
  flags: {
    exchange: !!host.Exchange,
    packing: !!host.UseInRetoure,
    empties: !!host.UseInPickupEmpties,
    useInPackingExchange: !!host.UseInPackingExchange,
    useAsUnitType: !!host.UseAsUnitType,
  },
  dispatcherAddrIds: (host.DispatcherAddrIds || []).map((id) => id.trim()),
  lists: host.Lists || [],
  filter: [{ branch: host.Branch || '' }],
  icon: host.Icon ? `data:image/png;base64,${host.Icon}` : '',
  orderCodes: host.OrderCodes || [],
  valueOfPacking: host.ValueOfPacking || 0,
  valueOfPackingCurrency: host.ValueOfPackingCurrency || '',
  maxQuantityOfPacking: host.MaxQuantityOfPacking || 0,
});

/**
 * Returns the packings, followed by entries without an id: one with the reasons for differences, one with the statuses.
 */
export function readPackings(host?: HostPackings | null): object[] {
  // No answer at all gives an empty list.
  const { Packings, DifferenceReasons, StatusList } = host ?? {};
  // Sorting works in place, so a copy keeps the order of the host's own list. SortIds 20 and 10
  // come out as 10 and 20.
  const reasons = [...(DifferenceReasons ?? [])].sort((a, b) => a.SortId - b.SortId);
  return [
    ...(Packings ?? []).map(readPacking),
    ...(reasons.length ? [{ differenceReasonCodes: reasons.map(({ No }) => No) }] : []),
    ...(StatusList?.length ? [{ statusList: StatusList.map(({ Value }) => Value) }] : []),
  ];
}
