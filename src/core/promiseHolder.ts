/** A promise that other code resolves or rejects later. */
export class PromiseHolder<T = void> {
  resolve!: (value: T | PromiseLike<T>) => void;
  reject!: (error?: unknown) => void;
  readonly promise = new Promise<T>((resolve, reject) => {
    this.resolve = resolve;
    this.reject = reject;
  });
}
