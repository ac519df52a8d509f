import { observable } from 'knockout';

const fixedResults = ['OK', 'NOK', 'HOK'] as const;

type FixedResultCode = (typeof fixedResults)[number];

export const toFixedResult = (value: string): FixedResultCode | undefined =>
  fixedResults.find((result) => result === value);

/** The choice between the results "OK", "NOK" and "HOK". They are used if the check list offers no results. */
export class FixedResult {
  readonly isOk = observable(true);
  readonly isNok = observable(false);
  readonly isHok = observable(false);

  choose(result: FixedResultCode): void {
    this.isOk(result === 'OK');
    this.isNok(result === 'NOK');
    this.isHok(result === 'HOK');
  }
}
