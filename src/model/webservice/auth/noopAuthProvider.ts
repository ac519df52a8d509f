import { BaseAuthProvider } from './authProvider';

/** Sends requests without credentials. Used by the preview of settings, which needs none. */
export class NoOpAuthProvider extends BaseAuthProvider<unknown, void> {
  async authenticate(): Promise<void> {
    this.setState('authenticated');
  }
}
