import type { LiveConfig as Contract } from '../../contracts/liveConfig';
import { mox } from '../../contracts/mox';
import { Service } from '../../core/dependencyInjection';
import { LiveConfigInterface } from './liveConfigInterface';

/**
 * Connects the preview with the page around it, the host page. `initialize` resolves when the host page has set up the
 * preview.
 */
@Service()
export class LiveConfig implements Contract {
  initialize(): Promise<void> {
    const liveConfig = new LiveConfigInterface();
    // The browser only allows pages of the same origin to use this object.
    Object.assign(mox, { liveConfig });
    window.parent.postMessage({ type: 'liveConfig-ready' }, '*');
    return liveConfig.initPromiseHolder.promise;
  }
}
