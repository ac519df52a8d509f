/** The icon of an item in this order state. Icon and colour are expressions. */
export interface OrderStateIcon {
  /** A text for stops, otherwise a number. */
  orderState: number | string;
  icon: string;
  color: string;
  /** Only for consignments: which of several hits a search prefers. */
  searchPrio?: number;
}

export function orderStateIcons(
  ...rows: [orderState: number | string, icon: string, color: string, searchPrio?: number][]
): { entries: OrderStateIcon[] } {
  return {
    entries: rows.map(([orderState, icon, color, searchPrio]) =>
      searchPrio === undefined ? { orderState, icon, color } : { orderState, icon, color, searchPrio },
    ),
  };
}
