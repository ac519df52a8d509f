type Keys<Name extends string, Value> = Record<Name, Value>;

function fill<Name extends string, Value>(names: Name[], getValue: () => Value): Keys<Name, Value> {
  const members = {} as Keys<Name, Value>;
  for (const name of names) members[name] = getValue();
  return members;
}

/** `...on('a', 'b')` adds the settings `a: true, b: true`, and `off` adds them as false. */
export const on = <Name extends string>(...names: Name[]) => fill<Name, boolean>(names, () => true);
export const off = <Name extends string>(...names: Name[]) => fill<Name, boolean>(names, () => false);

/** `...noText('a', 'b')` adds the settings `a: '', b: ''`. A configuration can replace the empty texts. */
export const noText = <Name extends string>(...names: Name[]) => fill(names, (): string => '');

/** `...noList('a', 'b')` adds the settings `a: [], b: []`. A configuration can replace the empty lists. */
export const noList = <Name extends string>(...names: Name[]) => fill(names, (): unknown[] => []);
