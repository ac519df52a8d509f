import type { NotificationPlugin } from '../../platform/plugins';
import { Service } from '../core/dependencyInjection';
import { requirePlugin, wrapPlugin } from './error';
import { createOutcomeLog } from './plugin';

const logOutcome = createOutcomeLog('device/notification');

/** Notifications of the system. A notification replaces an earlier one of the same type. */
@Service()
export class Notification {
  private plugin?: NotificationPlugin;

  initialize(plugin?: NotificationPlugin): void {
    this.plugin = wrapPlugin(plugin);
  }

  isAvailable(): boolean {
    return !!this.plugin;
  }

  showNotification(type: string, title: string, message: string): Promise<void> {
    const notification = { type, title, message };
    const showing = requirePlugin(this.plugin).then((plugin) => plugin.showNotification(notification));
    return logOutcome('showNotification', showing, Object.entries(notification));
  }

  cancelNotification(type: string): Promise<void> {
    const cancelling = requirePlugin(this.plugin).then((plugin) => plugin.cancelNotification({ type }));
    return logOutcome(
      'cancelNotification',
      cancelling,
      [['type', type]],
      [undefined, 'cancelNotification failed'],
    );
  }
}
