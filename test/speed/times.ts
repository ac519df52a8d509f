const sort = (values: number[]): number[] => [...values].sort((a, b) => a - b);
const middleOf = (sorted: number[]): number =>
  (sorted[(sorted.length - 1) >> 1] + sorted[sorted.length >> 1]) / 2;

/**
 * Collects measured times. Each name has a row with one or more columns, and each column has the values of several
 * measurements.
 */
export class Times {
  private readonly rows = new Map<string, number[][]>();

  add(name: string, ...values: number[]): void {
    const columns = this.rows.get(name) ?? values.map(() => []);
    for (const [index, value] of values.entries()) columns[index].push(value);
    this.rows.set(name, columns);
  }

  /**
   * Returns the rows as text, with the median and the best value of each column. On a busy machine, the best value is
   * the one without other work in it.
   */
  toLines(): string[] {
    return [...this.rows].map(([name, columns]) =>
      toLine(
        name,
        ...columns.map(sort).map((sorted) => `${middleOf(sorted).toFixed(0)} (${sorted[0].toFixed(0)})`),
      ),
    );
  }
}

export const toLine = (name: string, ...values: string[]): string =>
  name.padEnd(46) + values.map((value) => value.padStart(14)).join('');

/**
 * Calls `time` with a small and a large size in turns, for example with few and many packages. Returns a heading, and a
 * line for each measured time.
 */
export async function compareSizes(
  heading: string,
  sizes: readonly [few: number, many: number],
  runs: number,
  time: (size: number) => Promise<Record<string, number>>,
): Promise<string[]> {
  const times = new Times();
  for (let run = 0; run < runs; run++) {
    const [few, many] = [await time(sizes[0]), await time(sizes[1])];
    for (const name of Object.keys(few)) times.add(name, few[name], many[name]);
  }
  return [toLine(heading, ...sizes.map((size) => size.toLocaleString('en'))), ...times.toLines()];
}
