/** A window of time, and how many requests fill it. */
export type RequestWindow = readonly [seconds: number, requests: number];

/** Counts requests, so that a device that has gone wild does not flood the back-end. */
export class RequestLimit {
  windows: readonly RequestWindow[] = [];
  /** When requests were sent, by a clock that nobody sets. */
  private times: number[] = [];

  count(): void {
    const longest = Math.max(0, ...this.windows.map(([seconds]) => seconds));
    this.times = [...this.timesWithin(longest), performance.now()];
  }

  isReached(): boolean {
    return this.windows.some(([seconds, requests]) => this.timesWithin(seconds).length >= requests);
  }

  clear(): void {
    this.times = [];
  }

  private timesWithin(seconds: number): number[] {
    const start = performance.now() - seconds * 1000;
    return this.times.filter((time) => time > start);
  }
}
