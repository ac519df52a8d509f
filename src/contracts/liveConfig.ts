/** Lets a page around the app change its settings and templates while it runs. */
export abstract class LiveConfig {
  /** Completes when that page has handed over what the app is to show. */
  abstract initialize(): Promise<void>;
}
