import type { OverlayPlugin } from '../../platform/plugins';
import { Service } from '../core/dependencyInjection';
import { requirePlugin, wrapPlugin } from './error';
import { createOutcomeLog } from './plugin';

const logOutcome = createOutcomeLog('device/overlay');

/** A window that covers other apps. */
@Service()
export class Overlay {
  private plugin?: OverlayPlugin;

  initialize(plugin?: OverlayPlugin): void {
    this.plugin = wrapPlugin(plugin);
  }

  showOverlay(request = { text: '', openButton: 'OK', closeButton: 'Cancel' }): Promise<void> {
    const { text, openButton, closeButton } = request;
    const showing = requirePlugin(this.plugin).then((plugin) => plugin.showOverlay(request));
    return logOutcome('showOverlay', showing, Object.entries({ text, openButton, closeButton }));
  }
}
