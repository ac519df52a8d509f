/** How an item in one order state looks in a list; icon and colour are expressions. */
export interface OrderStateIcon {
  /** Those of stops are texts. */
  orderState: number | string;
  icon: string;
  color: string;
  /** Jobs only: which of several hits a search takes first. */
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
