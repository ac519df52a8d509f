const medianOf = (values: number[]): number => {
  const sorted = [...values].sort((a, b) => a - b);
  return (sorted[(sorted.length - 1) >> 1] + sorted[sorted.length >> 1]) / 2;
};

/** What was measured, each several times: under every name the values of one column each. */
export class Times {
  private readonly rows = new Map<string, number[][]>();

  add(name: string, ...values: number[]): void {
    const columns = this.rows.get(name) ?? values.map(() => []);
    for (const [index, value] of values.entries()) columns[index].push(value);
    this.rows.set(name, columns);
  }

  /** The medians, in the order in which the names came first. */
  toLines(digits = 0): string[] {
    return [...this.rows].map(([name, columns]) =>
      toLine(name, ...columns.map((values) => medianOf(values).toFixed(digits))),
    );
  }
}

export const toLine = (name: string, ...values: string[]): string =>
  name.padEnd(48) + values.map((value) => value.padStart(12)).join('');
