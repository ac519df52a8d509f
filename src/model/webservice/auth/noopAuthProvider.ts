import { BaseAuthProvider } from './authProvider';

/** For editors that need no credentials. */
export class NoOpAuthProvider extends BaseAuthProvider<unknown, void> {
  async authenticate(): Promise<void> {
    this.setState('authenticated');
  }
}
