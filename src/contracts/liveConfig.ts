/** Lets a page around the app change its settings and templates while it runs. */
export abstract class LiveConfig {
  /** Resolves when the settings and texts of that page are in effect, so that the app can open its first screen. */
  abstract initialize(): Promise<void>;
}
