/**
 * Among many that are taken apart again and again, one bad one is found with few requests; and where all are bad, their
 * number hardly grows.
 */
const MOST_PARTS = 8;

export function inParts<Element>(list: readonly Element[]): Element[][] {
  const length = Math.ceil(list.length / MOST_PARTS);
  const parts: Element[][] = [];
  for (let start = 0; start < list.length; start += length) parts.push(list.slice(start, start + length));
  return parts;
}

type Lists = Record<string, unknown[]>;

/** The record with those elements of its lists that are chosen. */
export function chooseElements<Kind extends object>(
  record: Kind,
  names: readonly string[],
  isChosen: (element: never) => boolean,
): Kind {
  const chosen = { ...record } as unknown as Lists;
  for (const name of names) if (chosen[name]) chosen[name] = chosen[name].filter(isChosen as () => boolean);
  return chosen as Kind;
}

/** The record several times, each with other elements of its lists; once when these hold a single one. */
export function divideLists<Kind extends object>(record: Kind, names: readonly string[]): Kind[] {
  const lists = record as Partial<Lists>;
  const places = names.map((name) => (lists[name] ?? []).map((element) => ({ name, element })));
  return inParts(([] as (typeof places)[number]).concat(...places)).map((part) => {
    const divided: Partial<Lists> = { ...lists };
    for (const name of names)
      if (lists[name])
        divided[name] = part.filter((place) => place.name === name).map(({ element }) => element);
    return divided as Kind;
  });
}
