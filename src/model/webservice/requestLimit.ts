/** A period, and how many requests may be sent in it. */
export type RequestWindow = readonly [seconds: number, requests: number];

/** Counts requests, so that a malfunctioning device does not flood the back-end. */
export class RequestLimit {
  windows: readonly RequestWindow[] = [];
  /** Times of the sent requests, by `performance.now()`, because the device's clock may be changed. */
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
