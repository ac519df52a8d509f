/** How an item in one order state looks in a list; icon and colour are expressions. */
export interface OrderStateIcon<State extends number | string = number> {
  /** Those of stops are texts. */
  orderState: State;
  icon: string;
  color: string;
  /** Jobs only: which of several hits a search takes first. */
  searchPrio?: number;
}

export function orderStateIcons<State extends number | string = number>(
  ...rows: [orderState: State, icon: string, color: string, searchPrio?: number][]
): { entries: OrderStateIcon<State>[] } {
  return {
    entries: rows.map(([orderState, icon, color, searchPrio]) =>
      searchPrio === undefined ? { orderState, icon, color } : { orderState, icon, color, searchPrio },
    ),
  };
}
