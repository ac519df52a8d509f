type Keys<Name extends string, Value> = Record<Name, Value>;

function fill<Name extends string, Value>(names: Name[], getValue: () => Value): Keys<Name, Value> {
  const members = {} as Keys<Name, Value>;
  for (const name of names) members[name] = getValue();
  return members;
}

/** Switches by their names, to be spread into a block of settings. */
export const on = <Name extends string>(...names: Name[]) => fill<Name, boolean>(names, () => true);
export const off = <Name extends string>(...names: Name[]) => fill<Name, boolean>(names, () => false);

/** Texts that a configuration may fill in. */
export const noText = <Name extends string>(...names: Name[]) => fill(names, (): string => '');

/** Lists that a configuration may fill in. */
export const noList = <Name extends string>(...names: Name[]) => fill(names, (): unknown[] => []);
