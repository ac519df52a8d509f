/**
 * Puts equal elements of several lists into the same row: the lists [1, 2] and [2, 3] have the rows "1 and nothing", "2
 * and 2", "nothing and 3".
 *
 * @param mapper makes a cell from the row's element, a list, and the equal element of that list, if there is one
 */
export function intersectObj<T, R>(
  equals: (element: T, candidate: T) => boolean,
  mapper: (element: T, list: T[], partner?: T) => R,
  ...lists: T[][]
): R[][] {
  const remaining = lists.map((list) => [...list]);
  const takePartner = (element: T, index: number): T | undefined => {
    const found = remaining[index].findIndex((candidate) => equals(element, candidate));
    return found < 0 ? undefined : remaining[index].splice(found, 1)[0];
  };
  const rows: R[][] = [];
  lists.forEach((ownList, own) => {
    for (const element of remaining[own])
      rows.push(
        lists.map((list, index) => {
          if (index < own) return mapper(element, ownList);
          return mapper(element, list, index === own ? element : takePartner(element, index));
        }),
      );
  });
  return rows;
}
