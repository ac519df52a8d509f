/**
 * The greatest number of parts into which a request is divided at once. With this number, one refused element among
 * many is found with few requests. If all are refused, there are hardly more requests than elements.
 */
const MAX_PARTS = 8;

export function splitList<Element>(list: readonly Element[]): Element[][] {
  const length = Math.ceil(list.length / MAX_PARTS);
  const parts: Element[][] = [];
  for (let start = 0; start < list.length; start += length) parts.push(list.slice(start, start + length));
  return parts;
}

type Lists = Record<string, unknown[]>;

/** Returns a copy of the record whose lists have only the chosen elements. */
export function chooseElements<Kind extends object>(
  record: Kind,
  names: readonly string[],
  isChosen: (element: never) => boolean,
): Kind {
  const chosen = { ...record } as unknown as Lists;
  for (const name of names) if (chosen[name]) chosen[name] = chosen[name].filter(isChosen as () => boolean);
  return chosen as Kind;
}

/** Divides the elements of the lists among several copies of the record. A single element needs only one copy. */
export function divideLists<Kind extends object>(record: Kind, names: readonly string[]): Kind[] {
  const lists = record as Partial<Lists>;
  const places = names.map((name) => (lists[name] ?? []).map((element) => ({ name, element })));
  return splitList(([] as (typeof places)[number]).concat(...places)).map((part) => {
    const divided: Partial<Lists> = { ...lists };
    for (const name of names)
      if (lists[name])
        divided[name] = part.filter((place) => place.name === name).map(({ element }) => element);
    return divided as Kind;
  });
}
