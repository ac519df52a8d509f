import type { LiveConfig as Contract } from '../../contracts/liveConfig';
import { mox } from '../../contracts/mox';
import { Service } from '../../core/dependencyInjection';
import { LiveConfigInterface } from './liveConfigInterface';

/** Waits for the page around the preview. */
@Service()
export class LiveConfig implements Contract {
  initialize(): Promise<void> {
    const liveConfig = new LiveConfigInterface();
    // The browser lets only pages of the preview's own origin in here.
    Object.assign(mox, { liveConfig });
    window.parent.postMessage({ type: 'liveConfig-ready' }, '*');
    return liveConfig.initPromiseHolder.promise;
  }
}
